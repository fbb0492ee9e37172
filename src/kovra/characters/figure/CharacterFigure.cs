using Kovra.Engine;

namespace Kovra.Npc;

/// <summary>The body of the character above it: its mouth follows the voice, and it turns to a visitor who comes near.</summary>
[OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class CharacterFigure : Behaviour
{
    private const float NoticeMetres = 7, DegreesPerSecond = 90;

    private TalkingCharacter? _character;

    protected override void OnStarted()
    {
        _character = SceneObject.FindInParents<TalkingCharacter>();
        if (_character is not { Enabled: true })
        {
            SceneObject.ActiveSelf = false;
            return;
        }
        AvatarMaterialTweaks.ApplyDownloadedAvatarDefaults(SceneObject);
        Find<SimpleLipSync>()?.OwnVoice = _character.Voice;
    }

    protected override void Tick()
    {
        if (Camera.Main is not { } eyes) return;
        var way = (eyes.Transform.Position - Transform.Position).Level();
        if (way.Length() is > 0.3f and < NoticeMetres)
            Transform.WorldRotation = Rotation.Towards(Transform.WorldRotation, Rotation.Looking(way), DegreesPerSecond * Time.Delta);
    }
}
