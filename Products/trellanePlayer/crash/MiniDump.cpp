/*
 * Writes a minidump piece by piece: a header, an empty directory, then the streams, whose kinds
 * and places are collected in memory and put over the empty directory at the end. Things that
 * records point to, such as registers, stack and texts, are blocks of their own, and a record
 * holds their offset. Where a record has to be written before its block, the offset is patched in
 * afterwards. The process must have been inspected before, as map, modules and stack come from it.
 */
#include "Products/trellanePlayer/crash/MiniDump.h"

#include "Products/trellanePlayer/crash/CrashedProcess.h"
#include "Products/trellanePlayer/crash/CrashFile.h"

#include <algorithm>
#include <ctime>

#include <unistd.h>

namespace {

using U16 = std::uint16_t;
using U32 = std::uint32_t;
using U64 = std::uint64_t;

// Readers of the format recognise a stream by these numbers, so they can't be renumbered.
enum DumpStream : U32 {
    STREAM_THREADS = 3,
    STREAM_MODULES = 4,
    STREAM_MEMORY = 5,
    STREAM_EXCEPTION = 6,
    STREAM_SYSTEM = 7,
    STREAM_PROCESS = 15,
    STREAM_MAP = 0x47670009
};
// Must equal the number of PutStream calls in one dump: three for the thread, one for modules, two
// for the system and one for the map. It sizes the directory, which is filled without a check, and
// stands in the header.
constexpr std::size_t DUMP_STREAMS = 7;
constexpr std::size_t DUMPED_STACK = 256 * 1024;
/// Below the stack pointer, where functions that call none keep their variables.
constexpr std::uintptr_t RED_ZONE = 128;

/// Where something lies in the file.
struct DumpPlace {
    // Written to the file as it lies in memory, so size has to stay before offset.
    U32 m_nSize = 0;
    U32 m_nOffset = 0;
};

/// Records have no padding, and the low byte comes first.
class MiniDumpWriter {
public:
    MiniDumpWriter(const CrashFacts& facts, const CrashEvent& event, const CrashedProcess& process)
        : m_facts(facts), m_event(event), m_process(process), m_out(facts.m_dump.c_str()) {}

    bool Write() {
        constexpr U32 SIGNATURE = 0x504D444D, VERSION = 0xA793, HEADER_SIZE = 32;
        Put(SIGNATURE, VERSION, U32(DUMP_STREAMS), HEADER_SIZE, U32(0), U32(time(nullptr)), U64(0));
        // Holds the place of the directory, 7 entries of 12 bytes, until the streams are known.
        PutZeros(sizeof m_directory);
        WriteThread();
        WriteModules();
        WriteSystem();
        const std::string_view map = m_process.GetMap();
        PutStream(STREAM_MAP, [&] { m_out.WriteBytes(map.data(), map.size()); });
        m_out.Overwrite(HEADER_SIZE, &m_directory, sizeof m_directory);
        return m_out.Flush();
    }

private:
    // Writes the raw bytes of each argument in order. The type decides the width, which is why
    // callers cast their values.
    void Put(const auto&... fields) { (m_out.WriteBytes(&fields, sizeof fields), ...); }
    void PutZeros(std::size_t count) {
        while (count-- > 0)
            Put(char(0));
    }
    DumpPlace PutBlock(const auto& write) {
        // Blocks begin at multiples of 8. After header and directory the file has 32 + 84 = 116
        // bytes, so 4 zeros move the first block to 120. They come before begin is taken and don't
        // count as part of the block.
        PutZeros(-m_out.GetSize() % 8);
        const U32 begin = m_out.GetSize();
        write();
        return {m_out.GetSize() - begin, begin};
    }
    void PutStream(DumpStream kind, const auto& write) {
        const DumpPlace place = PutBlock(write);
        m_directory[m_nStreams++] = {kind, place};
    }
    U32 PutText(std::string_view text) {
        const DumpPlace place = PutBlock([&] {
            Put(U32(0));
            m_out << text;
        });
        // The length is known only now, so it replaces the zero written first. It excludes its own
        // four bytes, and the terminator, which follows later.
        const U32 length = place.m_nSize - sizeof(U32);
        m_out.Overwrite(place.m_nOffset, &length, sizeof length);
        Put(U16(0));
        return place.m_nOffset;
    }

    void PutRegisters() {
        // A 64-bit x86 with its control, integer and floating-point registers.
        constexpr U32 CONTENT = 0x10000B;
        // These gaps keep the fields at their fixed offsets: 72 bytes up to the flags, 48 for
        // debug registers, 17 * 8 for the general ones, 512 for floating point and 464 at the end
        // make 1232.
        constexpr std::size_t HOME_AREA = 48, DEBUG_REGISTERS = 48, VECTOR_AND_TRACE_AREA = 464;
        const mcontext_t& state = m_event.m_context.uc_mcontext;
        // The kernel may pass no floating-point state; zeros then keep the record at its full
        // size.
        const _libc_fpstate floats = state.fpregs ? *state.fpregs : _libc_fpstate();
        PutZeros(HOME_AREA);
        // CS is the low 16 bits of this combined value. The other five segment registers are left
        // zero below.
        Put(CONTENT, U32(floats.mxcsr), U16(state.gregs[REG_CSGSFS]));
        PutZeros(5 * sizeof(U16));
        Put(U32(state.gregs[REG_EFL]));
        PutZeros(DEBUG_REGISTERS);
        // The order is that of the record, not of the gregs array.
        for (const int which :
             {REG_RAX, REG_RCX, REG_RDX, REG_RBX, REG_RSP, REG_RBP, REG_RSI, REG_RDI, REG_R8,
              REG_R9, REG_R10, REG_R11, REG_R12, REG_R13, REG_R14, REG_R15, REG_RIP})
            Put(U64(state.gregs[which]));
        Put(floats);
        PutZeros(VECTOR_AND_TRACE_AREA);
    }

    void PutMemory(const CrashedProcess::Range& range) {
        std::array<char, 1024> piece;
        for (std::size_t done = 0; done < range.m_nSize; done += piece.size()) {
            const std::size_t size = std::min(piece.size(), range.m_nSize - done);
            // What can't be read stays zero, so the block always has the size that the records
            // state for it.
            piece.fill(0);
            m_process.Read(range.m_nBegin + done, piece.data(), size);
            m_out.WriteBytes(piece.data(), size);
        }
    }

    void WriteThread() {
        const auto thread = U32(gettid());
        const auto pointer = std::uintptr_t(m_event.m_context.uc_mcontext.gregs[REG_RSP]);
        // Starts below the pointer so that the variables of a leaf function are included.
        const CrashedProcess::Range range = m_process.FindStack(pointer - RED_ZONE, DUMPED_STACK);
        const DumpPlace registers = PutBlock([&] { PutRegisters(); });
        const DumpPlace stack = PutBlock([&] { PutMemory(range); });
        PutStream(STREAM_THREADS, [&] {
            // Neither suspended nor with a priority or a block of its own.
            Put(U32(1), thread, U32(0), U32(0), U32(0), U64(0));
            Put(U64(range.m_nBegin), stack, registers);
        });
        // Points to the stack block already written; the bytes are in the file once.
        PutStream(STREAM_MEMORY, [&] { Put(U32(1), U64(range.m_nBegin), stack); });
        PutStream(STREAM_EXCEPTION, [&] {
            constexpr std::size_t UNUSED_PARAMETERS = 8 + 15 * sizeof(U64);
            const siginfo_t& signal = m_event.m_signal;
            Put(thread, U32(0), U32(signal.si_signo), U32(signal.si_code), U64(0));
            // Only a signal raised by the kernel for a fault has a positive code and an address.
            // For one sent by a process or by abort, the same bytes hold other data.
            Put(signal.si_code > 0 ? U64(signal.si_addr) : U64(0));
            PutZeros(UNUSED_PARAMETERS);
            Put(registers);
        });
    }

    void WriteModules() {
        constexpr U32 BUILD_ID_SIGNATURE = 0x4270454C;
        constexpr std::size_t VERSION_RECORD = 52, UNUSED_TAIL = 24;
        constexpr U32 RECORD_SIZE = 108, NAME_FIELD = 20, IDENTIFIER_FIELD = 76;
        const std::span<const CrashModule> modules = m_process.GetModules();
        U32 record = 0;
        // Records must follow each other without gaps, so all are written first, with zeros for
        // name and identifier, which the second loop fills in.
        PutStream(STREAM_MODULES, [&] {
            Put(U32(modules.size()));
            record = m_out.GetSize();
            for (const CrashModule& module : modules) {
                Put(U64(module.m_nBase), U32(module.m_nEnd - module.m_nBase), U32(0), U32(0));
                // After the 20 bytes above come 88 more, which makes RECORD_SIZE. The name offset
                // is the first of these fields, at 20, and the identifier follows the version, at
                // 20 + 4 + 52 = 76.
                PutZeros(sizeof(U32) + VERSION_RECORD + sizeof(DumpPlace) + UNUSED_TAIL);
            }
        });
        for (const CrashModule& module : modules) {
            const U32 name = PutText(module.m_path);
            m_out.Overwrite(record + NAME_FIELD, &name, sizeof name);
            std::array<char, 64> buffer;
            if (const auto id = m_process.ReadBuildId(module, buffer); !id.empty()) {
                const DumpPlace place = PutBlock([&] {
                    Put(BUILD_ID_SIGNATURE);
                    m_out.WriteBytes(id.data(), id.size());
                });
                m_out.Overwrite(record + IDENTIFIER_FIELD, &place, sizeof place);
            }
            record += RECORD_SIZE;
        }
    }

    void WriteSystem() {
        constexpr U16 X86_64 = 9;
        constexpr U32 LINUX = 0x8201, HAS_PROCESS_ID = 1, PROCESS_RECORD = 24;
        constexpr std::size_t UNUSED_PROCESSOR_DETAILS = 28;
        const U32 name = PutText(m_facts.m_system);
        PutStream(STREAM_SYSTEM, [&] {
            // The count has a single byte, so more than 255 processors are given as 255 instead of
            // wrapping round.
            Put(X86_64, U16(0), U16(0), std::uint8_t(std::min(m_facts.m_nProcessors, 255)),
                char(0));
            Put(m_facts.m_kernelVersion, LINUX, name);
            PutZeros(UNUSED_PROCESSOR_DETAILS);
        });
        PutStream(STREAM_PROCESS, [&] {
            Put(PROCESS_RECORD, HAS_PROCESS_ID, U32(getpid()), U32(0), U32(0), U32(0));
        });
    }

    struct Entry {
        DumpStream m_eKind;
        DumpPlace m_place;
    };

    const CrashFacts& m_facts;
    const CrashEvent& m_event;
    const CrashedProcess& m_process;
    CrashFile m_out;
    std::array<Entry, DUMP_STREAMS> m_directory{};
    std::size_t m_nStreams = 0;
};

} // namespace

bool WriteMiniDump(const CrashFacts& facts, const CrashEvent& event,
                   const CrashedProcess& process) {
    return MiniDumpWriter(facts, event, process).Write();
}
