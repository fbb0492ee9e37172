using System.Numerics;
using System.Text.RegularExpressions;
using Kovra.Engine;

/// <summary>
/// Gives the bones of a person our names, whichever of the common tools named them. They say left and right in their own way, and
/// what stands before the hips, as in "rig:Hips" or "Bip01 Pelvis", stands before all bones.
/// </summary>
internal sealed partial class BoneNames
{
    private const string Left = "Left", Right = "Right";

    /// <summary>Of somebody without legs, as a share of the back.</summary>
    private const float MostBelowHips = 0.4f;

    /// <summary>Blender's own skeleton numbers its back from the hips to the head.</summary>
    private static readonly string[] HipsNames = ["hips", "pelvis", "hip", "spine"], HeadNames = ["head", "spine006"];

    /// <summary>Without the side, in small letters. A skeleton with both a wrist and a hand has its joint in the wrist.</summary>
    private static readonly (string Ours, string[] Names)[] Limbs =
    [
        ("UpLeg", ["upleg", "thigh", "upperleg"]),
        ("Leg", ["leg", "shin", "calf", "lowerleg"]),
        ("Foot", ["foot", "ankle"]),
        ("ToeBase", ["toebase", "toe", "toes", "toe0", "ball"]),
        ("Shoulder", ["shoulder", "clavicle", "collar"]),
        ("Arm", ["arm", "upperarm"]),
        ("ForeArm", ["forearm", "lowerarm"]),
        ("Hand", ["wrist", "hand", "palm"]),
        ("Eye", ["eye"]),
        .. Fingers("Thumb", 0, "thumb"),
        .. Fingers("Index", 1, "index"),
        .. Fingers("Middle", 2, "middle"),
        .. Fingers("Ring", 3, "ring"),
        .. Fingers("Pinky", 4, "pinky", "little"),
    ];

    private readonly Dictionary<(string Side, string Word), Transform> _all;
    private readonly Dictionary<string, Transform> _found = [];

    private BoneNames(Dictionary<(string, string), Transform> all) => _all = all;

    [GeneratedRegex(@"[A-Z]+(?![a-z])|[A-Z]?[a-z]+|\d+")]
    private static partial Regex Words { get; }

    /// <summary>False when hips, head or legs cannot be told. Then the model has no hips for anybody: on ours it would be torn.</summary>
    public static bool TryStandardize(SceneObject model)
    {
        if (PersonRig.Find(model.Transform) != null) return true;
        var bones = model.FindAllInChildren<Transform>(alsoInactive: true).FindAll(place => place != model.Transform && !place.HasSkin());
        // Only real bones move skin. The handles that animators pull may have the same names.
        var all = new Dictionary<(string Side, string Word), Transform>();
        foreach (var bone in bones.OrderByDescending(model.BonesWithSkin().Contains)) all.TryAdd(Read(bone.Name), bone);
        foreach (var name in HipsNames)
            foreach (var ((side, word), hips) in all)
            {
                if (side != "" || !word.EndsWith(name, StringComparison.Ordinal)) continue;
                var names = new BoneNames(all);
                if (!names.TryFind(hips, before: word[..^name.Length]) && !EndsAt(hips, names._found, model)) continue;
                foreach (var (ours, bone) in names._found)
                {
                    foreach (var other in bones.Where(other => other != bone && other.IsNamed(ours))) other.Name += " (other)";
                    if (!bone.IsNamed(ours)) bone.Name = ours;
                }
                return true;
            }
        bones.Find(bone => bone.IsNamed(AvatarBones.Hips))?.Name = "Unknown hips";
        return false;
    }

    /// <summary>Some people are a bust without legs.</summary>
    private static bool EndsAt(Transform hips, Dictionary<string, Transform> found, SceneObject model)
    {
        var back = found.GetValueOrDefault(AvatarBones.Head)?.Position - hips.Position ?? Vector3.UnitY;
        var below = new SkinBinding(model.Skins()).ExtentAlong(-back.Normalized()) + Vector3.Dot(hips.Position, back.Normalized());
        return below < MostBelowHips * back.Length();
    }

    private static IEnumerable<(string, string[])> Fingers(string finger, int number, params string[] names)
    {
        for (var joint = 1; joint <= 3; joint++)
        {
            var numbered = joint == 1 ? $"finger{number}" : $"finger{number}{joint - 1}";
            var named = names.SelectMany(name => (string[])[$"hand{name}{joint}", $"{name}{joint}", $"{name}0{joint}", $"f{name}0{joint}"]);
            yield return ($"Hand{finger}{joint}", [.. named, numbered]);
        }
    }

    private static (string Side, string Word) Read(string name)
    {
        var (side, rest, small) = ("", "", name.ToLowerInvariant());
        foreach (var match in Words.EnumerateMatches(name))
        {
            var word = small.AsSpan(match.Index, match.Length);
            if (side == "" && word is "l" or "left") side = Left;
            else if (side == "" && word is "r" or "right") side = Right;
            else if (word is not "c") rest = string.Concat(rest, word);
        }
        return (side, rest);
    }

    private bool TryFind(Transform hips, string before)
    {
        _found[AvatarBones.Hips] = hips;
        TryAdd(AvatarBones.Head, "", before, HeadNames);
        foreach (var side in (string[])[Left, Right])
            foreach (var (ours, names) in Limbs) TryAdd(side + ours, side, before, names);
        if (!_found.TryGetValue(AvatarBones.Head, out var head) || !head.IsBelow(hips)) return false;
        NameBack(hips, head);
        return ((string[])["LeftUpLeg", "LeftLeg", "RightUpLeg", "RightLeg"]).All(_found.ContainsKey);
    }

    private void TryAdd(string ours, string side, string before, string[] names)
    {
        foreach (var name in names)
        {
            if (!_all.TryGetValue((side, before + name), out var bone) || _found.ContainsValue(bone)) continue;
            _found[ours] = bone;
            return;
        }
    }

    /// <summary>It has as many joints as its maker wanted. The neck is what they called so, else what is above the shoulders.</summary>
    private void NameBack(Transform hips, Transform head)
    {
        List<Transform> back = [];
        for (var bone = head.Parent; bone != null && bone != hips; bone = bone.Parent) back.Insert(0, bone);
        var neck = back.FindIndex(bone => bone.Name.Contains(AvatarBones.Neck, StringComparison.OrdinalIgnoreCase));
        var up = head.Position - hips.Position;
        if (neck < 0 && _found.TryGetValue(AvatarBones.LeftArm, out var arm))
            neck = back.FindIndex(bone => !arm.IsBelow(bone) && Vector3.Dot(bone.Position - arm.Position, up) > 0);
        if (neck < 0) neck = back.Count;
        else _found[AvatarBones.Neck] = back[neck];
        if (neck > 0) _found["Spine"] = back[0];
        if (neck > 1) _found["Spine2"] = back[neck - 1];
        if (neck > 2) _found["Spine1"] = back[neck / 2];
    }
}
