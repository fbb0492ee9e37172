namespace Kovra.Engine;

/// <summary>What the mixer is adding up. Its members are their own links, so that the sound thread never allocates.</summary>
internal sealed class MixList<T> where T : Mixed<T>
{
    private T? _first;

    public T? First => _first;

    /// <summary>One that is in the list already stays where it is.</summary>
    public void Join(T member)
    {
        if (member.IsMixed) return;
        member.IsMixed = true;
        member.Following = _first;
        _first = member;
    }

    public void DropWhatIsOver()
    {
        for (ref var link = ref _first; link != null;)
        {
            if (!link.IsOver)
            {
                link = ref link.Following;
                continue;
            }
            var gone = link;
            gone.IsMixed = false;
            link = gone.Following;
            gone.Following = null;
        }
    }
}

/// <summary>A member of a <see cref="MixList{T}"/>. All of this belongs to the sound thread.</summary>
internal abstract class Mixed<T> where T : Mixed<T>
{
    public T? Following;
    public bool IsMixed;

    /// <summary>Whether nothing more is to be heard of it.</summary>
    public abstract bool IsOver { get; }
}
