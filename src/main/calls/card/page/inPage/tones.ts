// Where sound can't start, the card stays silent.
let context: AudioContext | undefined

function play(frequencies: readonly number[], seconds: number, shape: (gain: AudioParam, start: number) => void): void {
  try {
    context ??= new AudioContext()
    const start = context.currentTime
    const gain = new GainNode(context)
    shape(gain.gain, start)
    gain.connect(context.destination)
    for (const frequency of frequencies) {
      const oscillator = new OscillatorNode(context, { frequency })
      oscillator.connect(gain)
      oscillator.start(start)
      oscillator.stop(start + seconds)
    }
  } catch {
    context = undefined
  }
}

/** Feedback for the person only: the far end gets the digit from the phone service. */
export function playKeyTone(tones: readonly number[]): void {
  play(tones, 0.15, (gain, start) =>
    gain
      .setValueAtTime(0.0001, start)
      .exponentialRampToValueAtTime(0.05, start + 0.01)
      .setValueAtTime(0.05, start + 0.11)
      .exponentialRampToValueAtTime(0.0001, start + 0.14),
  )
}

/** The US ringback tone: two seconds on, four off. Returns the function that stops it. */
export function startRingback(): () => void {
  const ring = () => play([440, 480], 2, (gain, start) => gain.setValueAtTime(0.08, start))
  // Opening the speaker takes a moment, which must not delay the first paint.
  const first = setTimeout(ring)
  const repeat = setInterval(ring, 6000)
  return () => {
    clearTimeout(first)
    clearInterval(repeat)
    void context?.close()
    context = undefined
  }
}
