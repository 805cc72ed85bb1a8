#pragma once
#include "corvel/dsp/FeedbackNetwork.h"

namespace corvel
{

/** Glides the room size to a new value within 100 ms, in steps of a few samples. Before the first sample it jumps. */
class SizeGlide
{
public:
    void reset (double sampleRate, float size)
    {
        value.reset ((int) std::floor (0.1 * sampleRate / interval));
        value.setCurrentAndTargetValue (size);
        counter = 0;
        hasPlayed = false;
    }

    void setTarget (float size)
    {
        if (hasPlayed)
            value.setTargetValue (size);
        else
            value.setCurrentAndTargetValue (size);
    }

    float next()                    { return value.getNextValue(); }
    float get() const               { return value.getCurrentValue(); }

    /** True when the coming sample takes the next step of a glide. */
    bool isDue() const              { return counter == interval && value.isSmoothing(); }

    /** How many of the coming samples may be computed before a step is due again. */
    int getSamplesToNextStep (int count) const
    {
        if (! value.isSmoothing())
            return count;

        return std::min (count, counter == interval ? interval + 1 : interval - counter);
    }

    void advance (int count)
    {
        counter = (counter + count) % (interval + 1);
        hasPlayed = true;
    }

private:
    static constexpr int interval = 5;
    juce::SmoothedValue<float> value;
    int counter = 0;
    bool hasPlayed = false;         // since the last reset
};

/** A reverberator with one input and two outputs: a diffuser and filters before a network of delay lines. A subclass
    supplies its own filters, its rooms, and the mapping from the parameters to the lines. */
template <int lineCount>
class Tank
{
public:
    virtual ~Tank() = default;

    void prepare (double newSampleRate)
    {
        sampleRate = network.sampleRate = (float) newSampleRate;
        network.prepare (getLongestDelayMs() * 0.001 * newSampleRate);
        diffuser.prepare (newSampleRate);
        applyRoom();
        applyParameters();
        reset();
    }

    void reset()
    {
        glide.reset (sampleRate, parameters.characterC);
        diffuser.reset();
        network.reset();
        resetFilters();
        updateLengths (glide.next());
    }

    /** A change of the room (record set or side) allocates and starts silent; anything else doesn't. */
    void setParameters (const TankParameters& p)
    {
        if (p == parameters)
            return;

        const bool newRoom = p.recordSet != parameters.recordSet || p.side != parameters.side;
        const bool newSize = p.characterC != parameters.characterC;
        parameters = p;

        if (newRoom)
        {
            applyRoom();
            reset();
        }

        glide.setTarget (p.characterC);
        applyParameters();
        updateLengths (newSize ? glide.next() : glide.get());
    }

    void process (const float* input, const Modulation& modulation, float* left, float* right, int count)
    {
        for (int done = 0; done < count;)
        {
            const int untilStep = glide.getSamplesToNextStep (count - done);

            if (glide.isDue())
                updateLengths (glide.next());

            const auto signals = skip (modulation, done);
            const int n = network.beginStretch (signals, untilStep);
            processStretch (input + done, signals, left + done, right + done, n);
            glide.advance (n);
            done += n;
        }
    }

protected:
    using Network = FeedbackNetwork<lineCount>;
    using Buffer = std::array<float, Network::bufferSize>;

    /** The longest delay of any line in any room, at any size and modulation, so that no line ever has to grow. */
    virtual float getLongestDelayMs() const = 0;

    /** Applies the settings that depend only on the room's record and the sample rate. May allocate. */
    virtual void applyRoom() = 0;

    /** Applies the parameters, except the size. */
    virtual void applyParameters() = 0;

    /** Sets the lines' lengths and decay gains for a size from 0 to 1. */
    virtual void updateLengths (float size) = 0;

    /** Clears the signal state outside of the diffuser and the network. */
    virtual void resetFilters() = 0;

    /** Processes one stretch, which is never longer than the network takes at once. */
    virtual void processStretch (const float* input, const Modulation&, float* left, float* right, int count) = 0;

    TankParameters parameters;
    float sampleRate = 44100.0f;
    Diffuser diffuser;
    Network network;

private:
    SizeGlide glide;
};

} // namespace corvel
