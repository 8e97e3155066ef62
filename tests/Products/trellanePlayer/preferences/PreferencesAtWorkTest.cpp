#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/passes/images/LitImageRequest.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "gui/controls/frame/LitGUISettings.h"
#include "gui/controls/sheets/LitPageData.h"
#include "gui/pages/LitPropSheetPreferences.h"
#include "gui/panels/properties/LitPropListCtrl.h"
#include "gui/panels/properties/rows/LitPropItem.h"
#include "gui/player/LitOGLWnd.h"
#include "Products/trellanePlayer/MainFrame.h"
#include "Products/trellanePlayer/TrellanePlayerApp.h"
#include "samples/showcase/Showcase.h"
#include "tests/engine/settings/UserFolder.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/gui/pages/GridRows.h"
#include "tests/samples/ChangedValues.h"
#include "tests/support/Photograph.h"
#include "tests/support/RealInput.h"
#include "tests/support/ScriptedPrompts.h"

// Changes each preference as a person does, and looks for what the player does differently.

namespace {

/// What a person does to notice a preference. The last one starts the player again before.
enum Act {
    LOOK,
    POINT,
    SELECT,
    PRESS_CTRL_LEFT,
    PRESS_ALT_LEFT,
    TURN_WHEEL,
    DRAG_RIGHT,
    DRAG_MIDDLE,
    THROW,
    LOOK_FINELY,
    COUNT_UNDO,
    START
};

struct Case {
    const char* m_key;
    Act m_act;
    /// Of a text, for which any other one won't do.
    const char* m_pText = nullptr;
    /// With all effects on.
    bool m_bEffects = false;
};

constexpr bool WITH_EFFECTS = true;
constexpr Case CASES[] = {
    {"AmbientOcclusion.Control", LOOK},
    {"PerPixelLighting.Control", LOOK},
    {"ShadowMap.Control", LOOK, nullptr, WITH_EFFECTS},
    {"HardwareSupport.MSAA", LOOK, nullptr, WITH_EFFECTS},
    {"ShowPaper", LOOK},
    {"StatsDisplay", LOOK},
    {"HardwareSupport.MirrorBufferSize", LOOK},
    {"AmbientOcclusion.Action", LOOK, nullptr, WITH_EFFECTS},
    {"PerPixelLighting.Action", LOOK, nullptr, WITH_EFFECTS},
    {"ShadowMap.Action", LOOK, nullptr, WITH_EFFECTS},
    {"HardwareSupport.ShadowBufferSize", LOOK, nullptr, WITH_EFFECTS},
    {"AntiAliasingType", LOOK, nullptr, WITH_EFFECTS},
    {"AntiAliasingOnIdle", LOOK, nullptr, WITH_EFFECTS},
    {"AntiAliasingNbPass", LOOK, nullptr, WITH_EFFECTS},
    {"AntiAliasingJitteringFactor", LOOK, nullptr, WITH_EFFECTS},
    {"DepthOfField.Control", LOOK_FINELY},
    {"DepthOfField.Action", LOOK, nullptr, WITH_EFFECTS},
    {"HighLighting", POINT},
    {"ImageIntensityFactor", SELECT},
    {"PropertiesValueNbOfDecimal", SELECT},
    {"DebugInformationProperties", SELECT},
    {"DisableMatchingProperties", SELECT, "^actor"},
    {"KeyboardNavigation", PRESS_CTRL_LEFT},
    {"KeyboardRotation", PRESS_CTRL_LEFT},
    {"KeyboardTranslation", PRESS_ALT_LEFT},
    {"MouseWheelReverse", TURN_WHEEL},
    {"CameraFreeRotation", DRAG_RIGHT},
    {"MouseButtonRight", DRAG_RIGHT, "(None,Pan)"},
    {"MouseButtonMiddle", DRAG_MIDDLE, "(None,Zoom)"},
    {"CameraInertia", THROW},
    {"CameraModeVolatile", DRAG_RIGHT},
    {"MaxUndo", COUNT_UNDO},
    {"HardwareSupport.Advanced", START},
};

/// What the table above doesn't show.
constexpr struct {
    const char* m_pPattern;
    const char* m_pReason;
} ELSEWHERE[] = {
    {"^PathFolder|^DataPath", "where files are looked for and written"},
    {"^(Language|HardwareSupport.(OGL|ResetDisplay))$", "asked once by a program"},
    {"^HardwareSupport.(AuxBuffer|DedicatedDepthBuffer|OGL.DisplayLists)$",
     "another way to the same picture"},
    {"^HardwareSupport.SilhouetteShader$", "matters to modes with outlines"},
    {"^HardwareSupport.HighLightEffect$", "matters to hot spots"},
    {"^SelectionHiddenEdges$", "matters to parts behind others"},
    {"^ToolTip$", "comes after a while"},
    {"^SupportEmailDump$", "matters to a program that has crashed"},
    {"^(ForceNetGUIDResolutionAtLoading|VertexWelding)$", "matters to files that are damaged"},
    {"^SvgOutput", "matters to written drawings"},
    {"^CrossHighlighting$", "matters to notes from CAD programs"},
    {"^ShowDiggerCP$", "matters to the lens"},
    {"^(AnnotationRelativePlayer|CameraPerspectiveDefault)$", "matters to what is made anew"},
    {"^(AssemblyTreeViewsAlphabeticalSort|TreeEnsureVisible)$", "matters to the trees"},
    {"^(CameraFpsMin|MouseSensitivity)$", "a limit that isn't reached here"},
    {"^(CuttingLinesPrecision|AdvancedCurvesDetection|CurvesHighLighting)$",
     "matters to curves that aren't in sight"},
    {"^GizmosSize$", "matters to objects with handles"},
    {"^UseDefaultGUIFont$", "matters to texts without a font"},
};

/// The player with the showcase, on the screen, and what people do in it.
class PreferencesAtWorkTest : public testing::Test {
protected:
    void SetUp() override {
        const LitRef<CLitVornic> core = MakeDocument();
        MakeShowcase(*core, m_user.path({}));
        core->GetSceneManager()->GetSceneRoot();
        ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, m_path, {}));
        Start();
    }
    void TearDown() override { m_player->ExitInstance(); }

    void Start() {
        m_player = std::make_unique<CtrellanePlayerApp>();
        ASSERT_TRUE(m_player->InitInstance({m_path}));
        ASSERT_TRUE(showActive(GetFrame()));
        ASSERT_TRUE(waitFor([&] { return GetFrame().GetView() && GetViewport().WasPainted(); }));
        GetCore().GetViewportManager()->SetCameraSmoothTime(0);
        GetFrame().GetCommands().Run(COMMAND_PROPERTIES_PANE);
        runEvents(50);
        m_camera = LitClone(*GetViewport().GetCamera());
    }
    CMainFrame& GetFrame() const { return *m_player->GetMainFrame(); }
    CLitVornic& GetCore() const { return *GetFrame().GetVornic(); }
    CLitViewport& GetViewport() const { return *GetFrame().GetView()->GetViewport(); }

    /// In the 3D view, from its middle.
    QString At(const QPoint& offset) const {
        const QWidget& view = *GetFrame().GetView();
        const QPoint place = view.mapTo(&GetFrame(), view.rect().center() + offset);
        return QStringLiteral("at %1,%2").arg(place.x()).arg(place.y());
    }
    void Do(const QStringList& actions) const {
        ASSERT_TRUE(sendAndHandle(toCommands(GetFrame(), actions)));
    }

    /// As it is on the screen.
    QByteArray ReadView() const {
        const QImage image = photograph(*GetFrame().GetView());
        return {reinterpret_cast<const char*>(image.constBits()), image.sizeInBytes()};
    }
    QByteArray Photograph() const {
        GetCore().RedrawAll();
        GetViewport().RedrawNow();
        QApplication::processEvents();
        return ReadView();
    }
    QByteArray ReadCamera() const {
        const CLitFrame now = GetViewport().GetCamera()->GetFrame();
        QString text = QString::number(int(GetViewport().GetInteractionMode()));
        for (const sglVec3f& v : {now.GetOrigin(), now.GetXAxis() * 100, now.GetZAxis() * 100})
            text += QStringLiteral(" %1 %2 %3").arg(qRound(v.x)).arg(qRound(v.y)).arg(qRound(v.z));
        return text.toUtf8();
    }
    QByteArray ReadPane() const {
        auto& grid = dynamic_cast<CLitPropListCtrl&>(*GetFrame().m_pPropertiesPanel);
        EXPECT_TRUE(waitFor([&] { return !grid.IsUpdateWanted(); }));
        QStringList texts;
        for (CLitPropRow* const row : grid.GetShownRows())
            if (const auto* const item = dynamic_cast<CLitPropItem*>(row))
                texts << item->GetLabel() + (item->IsEditable() ? u'=' : u'!') +
                             item->FormatValue();
        return texts.join(u',').toUtf8();
    }

    QByteArray Try(Act act) {
        constexpr QPoint PART(-21, 44), BESIDE(40, 80), SKY(-200, -300);
        if (act == START) {
            CLitPreferences::GetInstance().SavePreferences(false, false, true);
            m_player->ExitInstance();
            Start();
        }
        Do({At(SKY)});
        QByteArray seen;
        switch (act) {
        case START:
        case LOOK:
            seen = Photograph();
            break;
        case POINT:
            Do({At(PART)});
            GetViewport().OnTimer(CLitViewport::LIT_TIMER_TOOLTIP);
            seen = Photograph();
            break;
        case SELECT:
            Do({At(PART), "click 1", At(SKY)});
            seen = Photograph() + ReadPane();
            Do({"click 1"});
            break;
        case PRESS_CTRL_LEFT:
            Do({At(PART), "key ctrl+Left"});
            break;
        case PRESS_ALT_LEFT:
            Do({At(PART), "key alt+Left"});
            break;
        case TURN_WHEEL:
            Do({At(PART), "click 4"});
            break;
        case DRAG_RIGHT:
            Do({At(PART), "mousedown 3", At(BESIDE), "sleep 0.3", "mouseup 3"});
            break;
        case DRAG_MIDDLE:
            Do({At(PART), "mousedown 2", At(BESIDE), "sleep 0.3", "mouseup 2"});
            break;
        case THROW:
            Do({At(PART), "mousedown 3", At(BESIDE), "mouseup 3"});
            seen = GetViewport().GetNavigator()->IsTimedMove() ? "moves on" : "rests";
            GetViewport().GetNavigator()->StopInertia();
            break;
        case LOOK_FINELY:
            GetFrame().GetCommands().Run(COMMAND_HIGH_QUALITY_RENDERING);
            QApplication::processEvents();
            seen = ReadView();
            break;
        case COUNT_UNDO:
            seen = QByteArray::number(GetCore().GetCommandManager()->GetUndoLimit());
            break;
        }
        if (seen.isEmpty()) seen = ReadCamera();
        GetViewport().GetCamera()->CopyFrom(*m_camera);
        return seen;
    }

    /// As a profile that is loaded does it.
    void Prefer(const CLitPreferences& preferences) {
        const QString profile = m_user.path("profile.set");
        preferences.ExportXml(profile, false);
        CLitPreferences::GetInstance().ImportXml(profile, false);
    }

    /// The rows of the page that lists all preferences.
    static std::map<QString, LitRef<CLitProperty>> ListRows() {
        std::map<QString, LitRef<CLitProperty>> rows;
        CLitGUISettings::Instance().SetPreferencesShowAdvancedPreferences(false);
        CLitPropSheetPreferences sheet(nullptr);
        EXPECT_TRUE(showActive(sheet));
        CLitPageData& page = *sheet.GetPageCtrl().FindPage(LitPageKey::Advanced);
        sheet.GetPageCtrl().SelectPage(page);
        runEvents();
        for (CLitPropRow* const row : GetGrid(page).GetShownRows())
            if (const auto* const item = dynamic_cast<CLitPropItem*>(row))
                rows.emplace(item->GetProperty().GetName(), LitClone(item->GetProperty()));
        return rows;
    }

    const UserFolder m_user;
    const QString m_path = m_user.path("showcase.vrk");
    const ChangedValues m_others{m_user.path({})};
    ScriptedPrompts m_prompts;
    std::unique_ptr<CtrellanePlayerApp> m_player;
    LitRef<CLitCamera> m_camera;
};

class LongPreferencesAtWorkTest : public PreferencesAtWorkTest {};

} // namespace

TEST_F(LongPreferencesAtWorkTest, every_row_changes_what_the_player_does) {
    const std::map<QString, LitRef<CLitProperty>> rows = ListRows();
    const LitRef<CLitPreferences> usual = LitClone(CLitPreferences::GetInstance());
    const LitRef<CLitPreferences> effects = LitClone(*usual);
    effects->SetAmbientOcclusionControl(1);
    effects->SetPerPixelLightingControl(1);
    effects->SetShadowMapControl(1);
    effects->SetDepthOfFieldControl(1);
    effects->SetPerPixelLightingAction(1);
    effects->SetShadowMapAction(1);
    effects->SetHardwareSupportMSAA(0);
    effects->SetAntiAliasingOnIdle(true);
    for (const auto& [key, row] : rows) {
        const auto test = std::ranges::find(CASES, key, &Case::m_key);
        if (test == std::end(CASES)) {
            EXPECT_TRUE(std::ranges::any_of(ELSEWHERE, [&key](const auto& entry) {
                return key.contains(QRegularExpression(QLatin1String(entry.m_pPattern)));
            })) << qPrintable(key);
            continue;
        }
        const CLitPreferences& base = test->m_bEffects ? *effects : *usual;
        const LitRef<CLitPreferences> changed = LitClone(base);
        // Only the row knows what there is to choose.
        const CLitProperty& present = *base.FindPropertyByName(key);
        const LitRef<CLitProperty> shown = LitClone(*row);
        if (const QVariant value = GetPageValue(&present); value.isValid())
            SetPageValue(shown.get(), value);
        const LitRef<CLitProperty> other = m_others.MakeOther(*shown);
        if (auto* const text = dynamic_cast<CLitProp<QString>*>(other.get()); text && test->m_pText)
            text->SetValue(QLatin1String(test->m_pText));
        changed->SetProperty(other);
        Prefer(base);
        const QByteArray before = Try(test->m_act);
        Prefer(*changed);
        EXPECT_TRUE(Try(test->m_act) != before) << qPrintable(key);
        Prefer(*usual);
        if (test->m_act == START) Try(START);
    }
}
