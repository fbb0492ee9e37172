using Kovra.Engine;

/// <summary>While a phone's tablet is open, fingers do not change the thing that it holds.</summary>
public static class Android_TabletModifyGate
{
    public static ref bool IsBlocking => ref World.Current.Service<State>().IsBlocking;

    public static void SetBlocking(bool block)
    {
        if (IsBlocking == block) return;
        IsBlocking = block;
        // The panel first: a held thing can only show it once it is unblocked.
        Search.First<Android_GizmoUI>()?.SetTabletBlocked(block);
        foreach (var grabbable in Search.All<Android_GrabbableObject>())
            if (grabbable.IsOwned) grabbable.SetTabletBlocked(block);
    }

    private sealed class State
    {
        public bool IsBlocking;
    }
}
