// Synthesises the two built-in call sounds. Run `npm run sounds` after changing them, and commit the files.
import { writeFileSync } from 'node:fs'

import { wav } from './wav.js'

const FOLDER = 'src/renderer/calls/sound'
const sine = (hertz, seconds) => Math.sin(2 * Math.PI * hertz * seconds)

/** A wooden bar, struck at time 0: its fourth harmonic dies away first. */
const bar = (hertz, time) =>
  time < 0
    ? 0
    : Math.min(1, time / 0.004) *
      (sine(hertz, time) * Math.exp(-5 * time) + 0.25 * sine(4 * hertz, time) * Math.exp(-22 * time))

/** A rising figure in D major, played twice, then a rest. */
const NOTES = [587.33, 739.99, 880, 1174.66, 587.33, 739.99, 987.77, 880]
const ringtone = (time) =>
  0.45 * NOTES.reduce((sum, hertz, at) => sum + bar(hertz, time - at * 0.16 - (at >= 4 ? 0.32 : 0)), 0)

/** The North American ringback: 440 and 480 Hz, two seconds on and four off. */
const ringback = (time) =>
  0.1 * (sine(440, time) + sine(480, time)) * Math.max(0, Math.min(1, time * 50, (2 - time) * 50))

writeFileSync(`${FOLDER}/ringtone.wav`, wav(ringtone, 3, 16_000))
writeFileSync(`${FOLDER}/ringback.wav`, wav(ringback, 6, 8000))
