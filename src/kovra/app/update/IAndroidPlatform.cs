/// <summary>What a program asks of the Android that it runs on.</summary>
public interface IAndroidPlatform
{
    /// <summary>The running program.</summary>
    AndroidPackage Self { get; }
    string VersionName { get; }
    int SdkLevel { get; }
    IAndroidAudioManager AudioManager { get; }

    /// <summary>Who a package file says it is; none when it is no package.</summary>
    AndroidPackage? ReadPackage(string path);

    /// <summary>An address under which another program may read one of our files; none when it cannot be shared.</summary>
    string? ShareFile(string authority, string path);

    void StartActivity(AndroidIntent intent);
}

/// <summary>Decides where the sound comes out.</summary>
public interface IAndroidAudioManager
{
    const int NormalMode = 0, InCallMode = 2;

    void SetSpeakerphoneOn(bool on);
    void SetMode(int mode);
    void SetBluetoothScoOn(bool on);
    void StartBluetoothSco();
}

/// <summary>A program's id and the certificate that it was signed with.</summary>
public sealed record AndroidPackage(string Id, string Signer);

/// <summary>Something that another program is asked to do.</summary>
public sealed record AndroidIntent(string Action, string Uri, string Type, int Flags);
