using Kovra.Engine;

/// <summary>Writes digits of any script as 0 to 9 into the field of its object: the backend knows no others in numbers and codes.</summary>
public sealed class LatinDigits : Behaviour
{
    protected override void OnCreated() =>
        Find<TextField>()?.CharacterRules += static (_, _, added) => Digits.ToLatin(added);
}
