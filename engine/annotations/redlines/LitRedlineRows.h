/*
 * Supplies the rows that property tables of redlines are put together from, as static functions
 * that each add one row to a table. Rows made with AddMaker build a fresh modifier for the redline
 * at hand, while those made with Add pair a prototype with a getter and a setter. The kind of
 * redline is a template parameter, so the same rows serve freehand lines and derived marks.
 */
#pragma once

#include "engine/annotations/lines/LitActorRows.h"
#include "engine/annotations/redlines/LitRedline.h"
#include "engine/geometry/math/LitPropFrame.h"

/// Rows that the property tables of all kinds of redlines have, each with its place in the grid.
template <class Redline>
struct LitRedlineRows : LitActorRows<Redline> {
    using Table = LitPropertyTable<Redline>;

    static constexpr std::uint16_t UNORDERED = 0xFFFF;

    // The modifier is the redline's own, with only its saving and order changed. It isn't saved
    // because the anchors already determine the place.
    static void AddLocation(Table& table, std::uint16_t order = UNORDERED) {
        table.AddMaker(u"Actor.Location", [order](Redline& redline) {
            const LitRef<CLitIModifier> modifier = redline.MakeLocationModifier();
            modifier->GetProperty()->SetSave(false);
            modifier->GetProperty()->SetOrder(order);
            return modifier;
        });
    }

    // The prototype is made once and captured by value; each call copies it with the present
    // value, so redlines don't share one.
    static void AddAlpha(Table& table, std::uint16_t order = UNORDERED) {
        const auto prototype =
            MakePropertyPrototype<CLitPropUChar>(u"Actor.Alpha", {LIT_LABEL_OPACITY, 0, order});
        table.AddMaker(u"Actor.Alpha", [prototype](Redline& redline) {
            // A ghost is drawn fainter than it is.
            const bool isGhost = redline.GetVisibilityMode() == LIT_GHOSTLY;
            // A ghost shows its stored alpha, which is also what SetAlpha changes in that state.
            // If 200 is stored and 60 drawn, the row reads 200.
            return LitBind<&CLitAssyGroup::SetAlpha>(
                static_cast<CLitRedline*>(&redline),
                CopyWithValue(prototype,
                              isGhost ? redline.GetAlpha() : redline.GetMarkColor().m_nAlpha));
        });
    }

    // Only the colour proper goes into the row, without the mark's alpha; SetColor puts the
    // present alpha back when a value is applied.
    static void AddColor(Table& table, std::int32_t group = 0, std::uint16_t order = UNORDERED) {
        const auto prototype =
            MakePropertyPrototype<CLitPropColor>(u"Actor.Color", {LIT_LABEL_COLOR, group, order});
        table.AddMaker(u"Actor.Color", [prototype](Redline& redline) {
            return LitBind<&CLitAssyGroup::SetColor>(
                static_cast<CLitRedline*>(&redline),
                CopyWithValue(prototype, CLitColor(redline.GetMarkColor().GetColorRef())));
        });
    }

    static void AddStayOnTop(Table& table, std::uint16_t order = UNORDERED) {
        table.Add(MakePropertyPrototype<CLitProp<bool>>(u"Text.StayOnTop",
                                                        {LIT_LABEL_STAY_ON_TOP, 0, order}),
                  &Redline::IsStayOnTop, &Redline::SetStayOnTop);
    }

    /// "ActorArrow.Bg.Opacity", a byte of the drawable.
    template <class Drawable, class Data>
    static void AddBackgroundOpacity(Table& table, Drawable* (Redline::*getDrawable)() const,
                                     std::uint8_t Data::*field) {
        table.Add(
            MakePropertyPrototype<CLitPropUChar>(u"ActorArrow.Bg.Opacity", {LIT_LABEL_OPACITY, 6}),
            [=](Redline& redline) {
                // Without a drawable there is no value to show, and the setter below ignores the
                // write.
                const Drawable* const drawable = (redline.*getDrawable)();
                return drawable ? std::optional(drawable->*field) : std::nullopt;
            },
            [=](Redline& redline, std::uint8_t opacity) {
                if (Drawable* const drawable = (redline.*getDrawable)()) drawable->*field = opacity;
            });
    }
};
