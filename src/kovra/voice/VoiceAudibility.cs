/// <summary>Who hears whom. No sound travels yet, so there is nothing to decide.</summary>
public static class VoiceAudibility
{
    public static void RefreshAllForLocalListener() { }
}
