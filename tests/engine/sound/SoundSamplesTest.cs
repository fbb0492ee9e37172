/*
 * Checks the arithmetic on raw samples: conversion to and from 16 bits, the ring buffer, and
 * changing the rate of a whole clip or of a stream in blocks.
 */
using Kovra.Engine;

namespace Kovra.Tests.Sounds;

public sealed class SoundSamplesTest
{
    [Fact]
    public void Sixteen_bits_are_clipped_rounded_and_read_back()
    {
        var bytes = new byte[6];
        SoundSamples.WritePcm16([1.5f, -1.5f, 0.5f], bytes);
        // Writing scales by 32,767: 1.5 is clipped to 7FFF, -1.5 to 8001, and 0.5 gives 16,383.5,
        // rounded to 4000. Reading divides by 32,768 and drops the odd last byte.
        Assert.Equal([0xFF, 0x7F, 0x01, 0x80, 0, 0x40], bytes);
        Assert.Equal([-1, 0.5f], SoundSamples.ReadPcm16([0, 0x80, 0, 0x40, 1]));
    }

    [Fact]
    public void A_full_ring_overwrites_its_oldest_samples()
    {
        var ring = new FloatRingBuffer(100);
        for (var i = 0; i < 300; i++) ring.Write(i);
        // Asked for 100, the ring holds 256, so of 300 writes the first 44 are gone and 44 is the
        // oldest.
        Assert.Equal((256, 44f, 45f), (ring.Count, ring.Read(), ring.Read()));
        ring.Skip(1000);
        Assert.Equal((0, 0f), (ring.Count, ring.Read()));
    }

    [Theory]
    [InlineData(24_000, 48_000, new[] { 0, 0.25f, 0.5f, 0.5f })]
    [InlineData(48_000, 24_000, new[] { 0f })]
    [InlineData(48_000, 8000, new[] { 0f })]
    public void Another_rate_is_reached_along_straight_lines_and_the_last_sample_is_held(int from, int to, float[] expected) =>
        Assert.Equal(expected, Resampler.Convert([0, 0.5f], from, to));

    [Theory]
    [InlineData(44_100, 24_000)]
    [InlineData(16_000, 24_000)]
    [InlineData(24_000, 24_000)]
    public void A_stream_in_blocks_keeps_its_length(int from, int to)
    {
        var (place, written) = (0.0, 0);
        for (var block = 0; block < 100; block++)
        {
            written += Resampler.Read(new float[from / 100], ref place, (double)from / to, new float[to]);
            // The place is counted from the start of a block, so the remainder is carried into the
            // next one.
            place -= from / 100;
        }
        Assert.InRange(written, to, to + 1);
    }
}
