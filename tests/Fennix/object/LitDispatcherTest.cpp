#include "Fennix/object/LitDispatcher.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <string>

namespace {

class IObsNews : public virtual CLitObject {
public:
    virtual void OnNews(CLitObject*, QString, int) {}
    virtual void OnQuiet() {}
};

class Sender : public CLitDispatcher<IObsNews> {};

struct Listener : IObsNews {
    void OnNews(CLitObject* sender, QString text, int number) override {
        lastSender = sender;
        heard += text + QString::number(number);
        if (then) then();
    }
    void OnQuiet() override { heard += "quiet"; }

    QString heard;
    CLitObject* lastSender = nullptr;
    std::function<void()> then;
};

class DispatcherTest : public ::testing::Test {
protected:
    DispatcherTest() {
        std::sort(listeners.begin(), listeners.end());
        for (std::size_t i = 0; i < listeners.size(); ++i)
            listeners[i]->then = [this, i] { order += std::to_string(i); };
    }
    ~DispatcherTest() override {
        for (Listener* listener : listeners)
            delete listener;
    }

    void send() { sender.Send(&IObsNews::OnNews, &sender, QString("n"), 1); }

    Sender sender;
    std::vector<Listener*> listeners{new Listener, new Listener, new Listener}; // by address
    std::string order;
};

TEST_F(DispatcherTest, DeliversOnceToEachInTheOrderOfAddresses) {
    for (int i : {2, 0, 1, 0})
        sender.AddObserver(listeners[i]);
    sender.AddObserver(nullptr);
    send();
    EXPECT_EQ(order, "012");
    EXPECT_EQ(listeners[1]->heard, "n1");
    EXPECT_EQ(listeners[1]->lastSender, static_cast<CLitObject*>(&sender));

    sender.RemoveObserver(listeners[0]);
    sender.RemoveObserver(listeners[0]);
    send();
    EXPECT_EQ(order, "01212");

    sender.Send(&IObsNews::OnQuiet);
    EXPECT_EQ(listeners[2]->heard, "n1n1quiet");
    sender.Send(&IObsNews::OnNews, static_cast<Sender*>(nullptr), QString(), 0);
    EXPECT_EQ(listeners[2]->lastSender, nullptr);
}

TEST_F(DispatcherTest, HandlersMayAddAndRemoveObservers) {
    sender.AddObserver(listeners[1]);
    listeners[1]->then = [this] {
        order += "1";
        sender.RemoveObserver(listeners[1]);
        sender.AddObserver(listeners[0]);
        sender.AddObserver(listeners[2]);
    };
    send();
    EXPECT_EQ(order, "12") << "the added one above is served, the one below isn't";

    listeners[0]->then = [this] { sender.RemoveObserver(listeners[2]); };
    order.clear();
    send();
    EXPECT_EQ(order, "");
}

TEST_F(DispatcherTest, WhatIsSentWhileLockedIsLost) {
    sender.AddObserver(listeners[0]);
    sender.Lock();
    send();
    sender.Unlock();
    EXPECT_EQ(order, "");
    send();
    EXPECT_EQ(order, "0");
}

} // namespace
