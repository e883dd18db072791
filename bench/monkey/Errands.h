#pragma once

#include <QStringList>

/// Ways to places that chance seldom finds: how the texts begin that are tapped, one after another.
namespace errands {

// What has no text
inline const QString settings = "the button at the top right";
inline const QString download = "the button below the player";
inline const QString form = "all fields filled in";

/// Each starts with the last tab, or else with a link.
inline const QString mine = "我的";
inline const QList<QStringList> signedIn{
    {"live_topic&id=401", "正在\n直播"},
    {"live_topic&id=401", "正在\n直播", "切换"},
    {"live_topic&id=401", "看回放"},
    {"video_topic&id=301", download, "1", "2", "3", "缓存管理"},
    {"order_topic&id=7013", "去付款"},
    {"cart", "去结算", form, "提交订单"},
    {"good_topic&id=105", " 试听列表"},
    {"learn_smarttiku&id=1", "答题卡", "交卷并查看结果", "交卷"},
    {mine, "课程缓存", "正在缓存"},
    {mine, "课程缓存", "马克思"},
    {mine, "小雨", "报考专业", "哲学"},
    {mine, "小雨", "本科院校", "北京", "在该版块内搜索"},
    {mine, "小雨", "报考院校"},
    {mine, "小雨", "手机号"},
    {mine, "小雨", "修改密码", form, "下一步"},
    {mine, settings, "关于Corvina"},
    {mine, settings, "帮助与反馈", "意见反馈"},
    {mine, settings, "帮助与反馈", "我的反馈"},
    {mine, settings, "退出登录", "确定"},
};

inline const QList<QStringList> atGate{
    {form, "登录"},
    {"注册", form, "注册"},
    {"忘记密码？", form, "下一步"},
    {"QQ"},
};

} // namespace errands
