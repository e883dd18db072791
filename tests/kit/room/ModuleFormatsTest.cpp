/*
 * Holds the modules' messages and texts to their exact outer form. Binary messages are encoded
 * from filled structs and compared byte by byte with a written spelling, and whole families are
 * handed to a shared check. Chat text, surrogates and the XML for questions and votes are compared
 * as strings, or parsed again where only the content counts. One question and one answer serve
 * both the binary and the XML tests.
 */
#include "kit/room/broadcast/ModuleBC.h"
#include "kit/room/chat/ChatMessages.h"
#include "kit/room/chat/RichText.h"
#include "kit/room/desktop/AsMessages.h"
#include "kit/room/doc/DocMessages.h"
#include "kit/room/files/FtMessages.h"
#include "kit/room/lod/ModuleLod.h"
#include "kit/room/module/Texts.h"
#include "kit/room/qa/QaMessages.h"
#include "kit/room/qa/QaXml.h"
#include "kit/room/room/ControlMessages.h"
#include "kit/room/vote/VoteMessages.h"
#include "kit/room/vote/VoteXml.h"
#include "support/kit/WireSamples.h"

namespace {

// A message converts to its base WirePdu, from which the compiler deduces the family. The caller
// therefore names just a message type, and the object itself is never read.
template <class Family>
void expectSound(const WirePdu<Family>&) {
    expectSoundFamily<Family>();
}

// Id, serial and time all differ, so two fields that swapped places would change the bytes. It is
// constant because several tests share it; who needs changes takes a copy.
const CQaQuestion question{
    .id = "q", .content = "hi", .ownerName = "n", .ownerId = UserId{2}, .serial = 7, .time = 5};
const CQaAnswer answer{
    .id = "a", .content = "1 < 2", .ownerName = "t", .ownerId = UserId{1}, .time = 6};

TEST(ModuleMessages, ComeBackAsTheyWentAndFailWhereverTheyAreCut) {
    expectSound(AsPdu());
    expectSound(FtPdu());
    expectSound(VotePdu());
    expectSound(QaPdu());
    expectSound(QaHistoryPdu());
    expectSound(ChatPdu());
    expectSound(BcPdu());
    expectSound(ControlPdu());
    expectSound(DocPdu());
    expectSound(LodPdu());
}

TEST(ModuleMessages, AreSpeltAsOtherClientsReadThem) {
    // Numbers stand with their lowest byte first: 07000000 is the serial 7. A text has its length
    // in two bytes before it, so 0200'hi' is two letters. Then come the owner's id in eight bytes
    // and the node 3 in four.
    const std::string asked =
        "07000000 0100'q' 0200'hi' 0200000000000000 03000000 00 0100'n'"
        "05000000 00 00 0000000000000000 0000";
    // Encoding can fail, hence the optional, and an empty one equals no spelling. The width 640 is
    // 0x280 and so reads 80020000. The frame of pdu_as_data has no length before it and runs to
    // the end of the message.
    const std::pair<std::optional<std::string>, std::string> cases[] = {
        {toBytes(pdu_qa_question{question, NodeId{3}}), "01 0105" + asked},
        {toBytes(pdu_qa_answer{{question, NodeId{3}}, answer}),
         "01 0205" + asked + "0100'a' 0100000000000000 0100't' 0500'1 < 2' 06000000"},
        {toBytes(pdu_qa_command{QA_CMD_ASSIGN, 7, "q", 9, "t"}),
         "01 0305 04 07000000 0100'q' 0900000000000000 0100't'"},
        {toBytes(pdu_qa_replying_text{9, 30}), "01 0705 09000000 1E000000"},
        {toBytes(pdu_qa_history{9, "z"}), "01 0805 09000000 01000000 'z'"},
        {toBytes(pdu_chat_cache{{{1, "x"}}}), "01 0301 0100 01000000 0100'x'"},
        {toBytes(pdu_vote_command{CARD_CMD_FINISH, "c", UserId{2}}),
         "01 0207 14 0100'c' 0200000000000000 0000"},
        {toBytes(pdu_as_info{"p", 640, 480, 3}), "01 0109 0100'p' 80020000 E0010000 03 18"},
        {toBytes(pdu_as_data{true, 2, "frame"}), "01 0209 01 02000000 'frame'"},
        {toBytes(pdu_bc_lottery{LotteryCommand::End, "joe"}), "01 060A 02 0300'joe'"},
        {toBytes(pdu_ft_offer{1, "a.b", "b", UserId{2}, 3}),
         "01 010C 01000000 0300'a.b' 0100'b' 0200000000000000 03000000"},
        {toBytes(pdu_ft_withdraw{1}), "01 020C 01000000 01 0000"},
    };
    // The spelling is printed on failure because the raw bytes can hardly be read.
    for (const auto& [bytes, spelling] : cases) EXPECT_EQ(bytes, bytesOf(spelling)) << spelling;
}

TEST(ChatText, BecomesOneSpanWhateverAPeerWrote) {
    // The style for text that brings none of its own.
    const std::string plain =
        R"(<SPAN style="FONT-SIZE: 10pt; FONT-WEIGHT: normal; COLOR: #000000; FONT-STYLE: normal">)";
    // A size or colour that the peer left out stays empty here; it isn't filled from the default
    // style.
    const auto span = [](const std::string& size, const std::string& color) {
        return "<SPAN style=\"FONT-SIZE:" + size + "; FONT-WEIGHT:; COLOR:" + color +
               "; FONT-STYLE:;\">";
    };
    // Text that already starts with a span, in any case, passes unchanged. A font tag without a
    // readable style loses its text to a single blank. Colour parts are held between 0 and 255, so
    // rgb(999,-1,0) becomes #FF0000, and a missing end tag does no harm.
    const std::pair<std::string, std::string> cases[] = {
        {"hello there", plain + "hello there</SPAN>"},
        {"<sPan>x</span>", "<sPan>x</span>"},
        {"<font>x</font>", plain + " </SPAN>"},
        {R"x(<font style="font-size:12pt;color:rgb(255, 0,16);">x</font>)x",
         span("12pt", "#FF0010") + "x</SPAN>"},
        {R"x(<font style="color:rgb(999,-1,0)">x</font>)x", span("", "#FF0000") + "x</SPAN>"},
        {R"(<font style="">x)", span("", "") + "x</SPAN>"},
        {R"(<font a="b"> style="c)", plain + " </SPAN>"},
        {R"(<font style=">x</font>)", plain + " </SPAN>"},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(NormalizeRichText(text), expected);
}

TEST(ChatText, LosesSurrogatesAndKeepsRealCharacters) {
    // The six bytes are the two halves of one surrogate pair, each written as three bytes, and
    // together they give one replacement.
    EXPECT_EQ(ReplaceSurrogates(bytesOf("'a' EDA0BD EDB880 'b'"), "[Emoji]"), "a[Emoji]b");
    // A half without its partner and a character cut off at the end give one star each.
    EXPECT_EQ(ReplaceSurrogates(bytesOf("EDA0BD 'abc' ED80")), "*abc*");
    // These Korean letters also begin with the byte ED, so only the byte after it tells them from
    // a surrogate.
    EXPECT_EQ(ReplaceSurrogates("한학😀学"), "한학😀学");
}

TEST(QaXml, TellsTheWebAboutAQuestionWhateverItsText) {
    CQaQuestion answered = question;
    answered.answers = {answer};
    EXPECT_EQ(highlightXml(answered), R"(<module name="qa">
    <qa id="q" cmd="highlight">
        <question uid="2" time="5" name="n">
            <![CDATA[hi]]>
        </question>
        <answer uid="1" time="6" name="t">1 &lt; 2</answer>
    </qa>
</module>
)");

    // The content holds the very mark that ends a CDATA section, followed by tags. Parsed again,
    // it must come back as plain text and add no element.
    answered.content = "]]>&#x</question><evil/>;";
    for (const std::string& text : {highlightXml(answered), tagAudioXml(answered)})
        EXPECT_EQ(xml::childText(xml::child(xml::parse(text).get(), "qa"), "question"),
                  answered.content);
}

TEST(VoteXml, CarriesGroupsAndMyAnswers) {
    const VoteAuthor author{7, "c", UserId{2}, "joe"};
    CVoteGroup group{.forceAnswer = true,
                     .id = "g",
                     .subject = "quiz",
                     .questions = {{.score = 5,
                                    .id = "q",
                                    .subject = "a[b[0]]>1?",
                                    .type = "single",
                                    .options = {{.id = "x", .content = "no"},
                                                {.correct = true, .id = "y", .content = "yes"}}},
                                   {.id = "t", .type = "text"}}};

    // The same group goes in twice, so decoding has to cope with more than one command and with
    // equal ids.
    const std::string text = EncodeVoteXml(author, std::vector{group, group});
    EXPECT_THAT(text,
                testing::HasSubstr(
                    R"(<command version="2" id="g" type="question" skip="false" timestamp="">)"));
    // The right answer is named by its place counted from 1: the second option gives 2.
    EXPECT_THAT(text,
                testing::HasSubstr(R"(<question id="q" type="single" score="5" answer="2">)"));
    // Encoding what was decoded must give the same text, so nothing that is written gets lost in
    // reading.
    EXPECT_EQ(EncodeVoteXml(author, DecodeVoteXml(text, true)), text);

    // "none" is no option of the question and is dropped. In the result idx counts from 0, so the
    // second option is 1 here, and the text question without an answer is left out.
    MergeMyAnswers(group, {{"q", "y"}, {"q", "none"}}, author.id);
    EXPECT_EQ(EncodeSubmitXml(author, group), R"(<?xml version="1.0" encoding="utf-8" ?>
<module name="vote" siteid="7" confid="c" userid="2" live="true" username="joe" ver="2">
    <command id="g" type="submit" userid="2">
        <question id="q" score="5">
            <item id="y" idx="1" />
        </question>
    </command>
</module>
)");
}

} // namespace
