/*
 * Turns the character's settings into the instruction texts for chat and speech, and cleans up
 * text for Persian speech. Nothing is kept between calls: Conversation builds the system
 * instructions anew for each chat request, so a changed setting counts from the next one on.
 */
using System.Text;

namespace Kovra.Npc.GapGpt;

/// <summary>What the chat model and the speech model are told.</summary>
public static class CascadePrompts
{
    /// <summary>
    /// Worded as a user's message: it asks the character to introduce itself briefly and say
    /// welcome.
    /// </summary>
    public const string Greeting = "سلام! لطفاً کوتاه خودت را معرفی کن و خوش‌آمد بگو.";

    private const string PlainIdentity = "تو یک NPC دوستانه در Kovra هستی.";
    private const string PlainStyle = "به فارسی گفتاری کوتاه و طبیعی جواب بده.";
    /// <summary>
    /// Follows the agent's name directly, hence the leading blank.
    /// </summary>
    private const string BeingReal = " هستی؛ یک آدم واقعی داخل اتاق، نه ربات و نه دستیار هوشمند.";

    private const string SpeechRules =
        "هرگز نگو هوش مصنوعی، مدل، یا ربات هستی. مثل یک نفر عادی جواب بده.\n"
        + "متن فقط برای گفتار است: فارسی روان، بدون ایموجی، بدون * و #، بدون لحن رسمی پشتیبانی.\n";

    private const string MemoryRule =
        "حافظه مکالمه فعال است: حرف‌های قبلی همین گفتگو را به خاطر بسپار (اسم، علایق، چیزی که کاربر گفت) و طبیعی به آنها "
        + "ارجاع بده اگر مرتبط بود. چیزهایی که در تاریخچه نیست را اختراع نکن.";

    private const string RetrievalRule =
        "اگر بلوک «دانش بازیابی‌شده از vector database» به پیام اضافه شد، فقط وقتی به سوال کاربر مرتبط است از آن استفاده "
        + "کن. چیزی خارج از آن و تاریخچه اختراع نکن.";

    public static string BuildSystemInstructions(this GapGptVoiceNpc npc)
    {
        // Custom instructions replace the whole prompt, so the speech, memory and retrieval rules
        // below are not added to them.
        if (npc.useCustomInstructions && !npc.customInstructions.IsBlank()) return npc.customInstructions.Trim();
        var prompt = new StringBuilder();
        prompt.Append("تو ").Append(npc.agentName.TrimmedOr("NPC")).Append(BeingReal).Append('\n');
        prompt.Append("هویت:\n").Append(npc.agentIdentity.TrimmedOr(PlainIdentity)).Append("\n\n");
        prompt.Append("سبک گفتار:\n").Append(npc.speakingStyle.TrimmedOr(PlainStyle)).Append('\n');
        prompt.Append(SpeechRules);
        if (npc.enableConversationMemory && npc.rememberFactsAcrossTurns) prompt.Append(MemoryRule).Append('\n');
        if (npc.enableVectorMemory) prompt.Append(RetrievalRule).Append('\n');
        return prompt.ToString();
    }

    public static string BuildTtsInstructions(this GapGptVoiceNpc npc)
    {
        var delivery = npc.ttsInstructions.TrimmedOr("");
        if (!npc.usePersianPronunciationGuide) return delivery;
        var guide = npc.customPersianPronunciationGuide.TrimmedOr(GapGptPersianPronunciationPrompt.Text);
        // With no delivery text the guide stands alone, without the heading.
        return delivery == "" ? guide : $"{delivery}\n\n---\nPersian pronunciation rules (follow strictly):\n{guide}";
    }

    /// <summary>Without markup, with Persian digits, and with one blank between words.</summary>
    public static string PrepareTextForPersianTts(string? text)
    {
        if (text.IsBlank()) return text ?? "";
        var spoken = new StringBuilder(text.Length);
        foreach (var letter in text)
        {
            // Dropped without a blank in their place: "a_b" becomes "ab".
            if (letter is '#' or '*' or '_' or '`' or '|' or '~') continue;
            // The digits of both sets lie in a row, so the distance from zero carries over: 7
            // becomes U+06F7.
            if (char.IsAsciiDigit(letter)) spoken.Append((char)(letter - '0' + '\u06F0'));
            else if (!char.IsWhiteSpace(letter)) spoken.Append(letter);
            else if (spoken.Length > 0 && spoken[^1] != ' ') spoken.Append(' ');
        }
        // Runs of blanks have shrunk to one above, so at most one is left to cut here.
        return spoken.ToString().TrimEnd();
    }
}
