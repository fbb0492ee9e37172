namespace Kovra.Engine;

/// <summary>What the system of a headset calls the device. A text that it does not tell is empty, as all are in the simulator.</summary>
public sealed record DeviceBuild(string VendorModel = "", string Product = "", string Device = "");
