/*
 * Rings for a call, either from the bundled recording or from notes synthesised with Web Audio. A
 * start first stops whatever rings, reads the preferences unless sounds were handed in, and passes
 * an abort signal on to the code that builds one audio context per ring. Stopping means aborting
 * that signal, which closes the context and ends the repeat timer. Preparation waits several
 * times, so the signal is checked again before any sound is started.
 */
import { DEFAULT_PREFS, type ComputerPrefs } from '#shared/account/computerPrefs.ts'

import { callSpeakerId, deviceIdOf } from './audioDevices.ts'
import ringtoneUrl from './ringtone.wav'

type Sounds = Pick<ComputerPrefs['sounds'], 'ringtone' | 'ring_device' | 'volume'>

export const RINGTONES: readonly { id: Sounds['ringtone']; label: string }[] = [
  { id: 'kivo', label: 'Kivo' },
  { id: 'classic', label: 'Classic' },
  { id: 'soft', label: 'Soft' },
  { id: 'chime', label: 'Chime' },
]

/** Times are in seconds. */
interface Pattern {
  period: number
  notes: [hertz: number, start: number, length: number][]
}

// prettier-ignore
const PATTERNS = {
  classic: { period: 3, notes: [[440, 0, 0.4], [480, 0, 0.4], [440, 0.6, 0.4], [480, 0.6, 0.4]] },
  soft: { period: 2.6, notes: [[523.25, 0, 0.7], [659.25, 0.35, 0.7]] },
  chime: { period: 2.4, notes: [[880, 0, 0.25], [1174.66, 0.25, 0.25], [1318.51, 0.5, 0.6]] },
} satisfies Record<string, Pattern>

/**
 * Used when the preferences can't be read. The 'default' device looks up no name, so the ring goes
 * to the computer's default output.
 */
const FALLBACK_SOUNDS: Sounds = { ...DEFAULT_PREFS.sounds, ring_device: 'default' }
const ONCE_MS = 3500

/** Aborted by the next stop or start, so that a start that is still preparing can't ring on for ever. */
let current: AbortController | null = null

/**
 * 'same' rings on the speaker chosen for calls, 'default' gives null, and any other value is taken
 * as a device name.
 */
const sinkFor = ({ ring_device }: Sounds) =>
  ring_device === 'same' ? callSpeakerId() : deviceIdOf('audiooutput', ring_device === 'default' ? null : ring_device)

/**
 * Schedules one pass of the pattern on the audio clock and returns at once. Notes may overlap: in
 * `soft` the second starts at 0.35 s while the first lasts until 0.7 s.
 */
function playRound(output: GainNode, { notes }: Pattern) {
  const { context } = output
  const roundStart = context.currentTime + 0.02
  for (const [frequency, start, length] of notes) {
    const at = roundStart + start
    const envelope = new GainNode(context, { gain: 0 })
    // Fades in over 20 ms and out to zero at the note's end, because a wave that starts or stops
    // at full level clicks. Two notes at 0.5 that sound together, as in `classic`, add up to 1 at
    // most and so don't clip.
    envelope.gain.setValueAtTime(0, at).linearRampToValueAtTime(0.5, at + 0.02)
    envelope.gain.linearRampToValueAtTime(0, at + length)
    const oscillator = new OscillatorNode(context, { frequency })
    oscillator.connect(envelope).connect(output)
    oscillator.start(at)
    oscillator.stop(at + length + 0.05)
  }
}

async function play(sounds: Sounds, loop: boolean, stopped: AbortSignal) {
  const context = new AudioContext() as AudioContext & { setSinkId?: (id: string) => Promise<void> }
  // Registered before the first wait, so that a stop during preparation closes the context too.
  stopped.addEventListener('abort', () => void context.close())
  const output = new GainNode(context, { gain: Math.min(1, Math.max(0, sounds.volume)) })
  output.connect(context.destination)
  const sinkId = await sinkFor(sounds)
  // If the device can't be chosen, the default output rings.
  if (sinkId) await context.setSinkId?.(sinkId).catch(() => {})

  // 'kivo' has no entry in PATTERNS, so it takes the path of the recorded file, as an unknown id
  // would.
  let pattern: Pattern | undefined = Object.entries(PATTERNS).find(([id]) => id === sounds.ringtone)?.[1]
  if (!pattern) {
    const buffer = await fetch(ringtoneUrl)
      .then(async (file) => context.decodeAudioData(await file.arrayBuffer()))
      .catch(() => null)
    if (stopped.aborted) return
    if (buffer) {
      const source = new AudioBufferSourceNode(context, { buffer, loop })
      source.connect(output)
      return source.start()
    }
    // A call has to be heard even if the file is damaged.
    pattern = PATTERNS.classic
  }
  if (stopped.aborted) return
  playRound(output, pattern)
  if (!loop) return
  // The first round is already scheduled. `classic` repeats every 3000 ms, and its last note ends
  // at 1 s, which leaves about two seconds of silence.
  const rounds = setInterval(playRound, pattern.period * 1000, output, pattern)
  stopped.addEventListener('abort', () => clearInterval(rounds))
}

/** Replaces any ringtone that is playing. Without `sounds` it plays this computer's choice. */
export async function startRingtone(sounds?: Sounds, { once = false } = {}): Promise<void> {
  stopRingtone()
  // Also held in a local, because `current` may belong to a later start by the time the
  // preferences arrive.
  const own = (current = new AbortController())
  const chosen =
    sounds ??
    (await window.kivo.computerPrefs.get().then(
      (prefs) => prefs.sounds,
      () => FALLBACK_SOUNDS,
    ))
  if (own.signal.aborted) return
  // Aborts this start's own controller, so the timer can't cut off a ringtone that was started
  // later.
  if (once) setTimeout(() => own.abort(), ONCE_MS)
  await play(chosen, !once, own.signal)
}

export function stopRingtone(): void {
  current?.abort()
  current = null
}
