/*
 * Gives each test a camera, a platform, an empty scene and a view of them, with helpers to fill
 * the scene and to draw it. A test hangs drawables into the scene with add, then calls render,
 * which can be repeated after changes. The view is made last, since it is given the scene and the
 * platform.
 */
#pragma once

#include <iostream>

#include "sgl/draw/sglView.h"
#include "sgl/geosets/sglTriangleSet.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/sgl.h"
#include "tests/support/GlFixture.h"

/// Looks along -z at a scene that reaches from -1 to 1 in x and y and from 0 to -10 in z, drawn on
/// 100 by 100 black pixels.
class SceneFixture : public GlFixture {
protected:
    void SetUp() override {
        GlFixture::SetUp();
        // This state belongs to the whole process and outlasts a test, so later fixtures must not
        // initialize it again.
        if (!sgl::s_initialized) sgl::initialize(std::cout);
        camera = sglMake<sglOrthographicCamera>();
        camera->setOrtho({-1, 1, -1, 1}, 0, 10);
        platform = sglMake<sglViewPlatform>(camera.get());
        scene = sglMake<sglScene>();
        view = std::make_unique<sglView>();
        view->setViewport(0, 0, kSize, kSize);
        view->setSceneAndPlatform(scene.get(), platform.get());
    }

    void TearDown() override {
        // The view refers to the scene and goes before it, and both go before GlFixture is torn
        // down.
        view.reset();
        scene.reset();
        GlFixture::TearDown();
    }

    void render() {
        clear();
        // The order matters: changes to the scene are taken in first, cull then collects the
        // visible parts, and draw works on what was collected.
        view->updateScene();
        view->cull();
        view->draw();
    }

    /// A rectangle across the axis, facing the viewer, of one colour.
    static sglRef<sglDrawable> makeRectangle(float left, float bottom, float right, float top,
                                             float z, sglVec4f color) {
        // Both triangles run counterclockwise seen from +z, in keeping with the normal. As 2 units
        // span 100 pixels, a width of 0.1 covers 5.
        auto set = sglMake<sglTriangleSet>();
        set->setNumPrimitives(2);
        set->setVertices(data<sglVec3f>({{left, bottom, z},
                                         {right, bottom, z},
                                         {right, top, z},
                                         {left, bottom, z},
                                         {right, top, z},
                                         {left, top, z}}));
        set->setNormals(SGL_OVERALL, data<sglVec3f>({{0, 0, 1}}));
        set->setColors(SGL_OVERALL, data<sglVec4f>({color}));
        return set;
    }

    template <typename T>
    static sglRef<sglDataPtr> data(std::initializer_list<T> elements) {
        // The elements of an initializer list do not outlive the call, so the set gets a copy that
        // it can own.
        auto array = std::make_unique<T[]>(elements.size());
        std::copy(elements.begin(), elements.end(), array.get());
        return sglMake<sglDeleteableDataPtr<T>>(std::move(array));
    }

    /// Hangs the drawable into the scene, in a geode of its own.
    sglGeode* add(const sglRef<sglDrawable>& drawable, sglStateletList::Statelets statelets = {},
                  sglGroup* parent = nullptr) {
        drawable->setStatelets(0, std::move(statelets));
        auto geode = sglMake<sglGeode>();
        geode->addGeometry(drawable.get());
        (parent ? parent : scene.get())->addChild(geode.get());
        // The local reference ends here, so the pointer is good only while the parent holds the
        // geode.
        return geode.get();
    }

    static constexpr GlPixel kBlack{0, 0, 0}, kRed{255, 0, 0}, kGreen{0, 255, 0}, kBlue{0, 0, 255},
        kWhite{255, 255, 255};

    sglRef<sglOrthographicCamera> camera;
    sglRef<sglViewPlatform> platform;
    sglRef<sglScene> scene;
    std::unique_ptr<sglView> view;
};
