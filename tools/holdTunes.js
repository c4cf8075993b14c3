// Composes the eight hold tunes. `npm run sounds` needs the `lame` encoder. Commit the files, and publish the same files
// under the build's TUNES_URL in the folder v1, from where the phone service streams them.
import { execFileSync } from 'node:child_process'

import { wav } from './wav.js'

const FOLDER = 'src/renderer/lineDialogs/tunes'
const RATE = 22_050

/** The strength of each harmonic, the attack in seconds, and how fast a note dies away. */
const VOICES = {
  guitar: { harmonics: [1, 0.6, 0.35, 0.2, 0.1], attack: 0.003, decay: 4 },
  piano: { harmonics: [1, 0.45, 0.15, 0.08], attack: 0.005, decay: 2.2 },
  bells: { harmonics: [1, 0, 0, 0.25], attack: 0.003, decay: 4.5 },
  ukulele: { harmonics: [1, 0.3, 0.4, 0.1], attack: 0.003, decay: 6 },
  strings: { harmonics: [1, 0.5, 0.33, 0.25, 0.2], attack: 0.25, decay: 1.2 },
}

/** `chords` are degrees of the major scale, a bar each. `figure` is a bar of eighths: steps of the chord, "." rests. */
const TUNES = {
  'happy-acoustic': { voice: 'guitar', key: 55, bpm: 104, chords: '15641541', figure: '02132413' },
  'motivational-piano': { voice: 'piano', key: 60, bpm: 88, chords: '64156451', figure: '0234.232' },
  'on-hold-happy': { voice: 'bells', key: 65, bpm: 100, chords: '16251451', figure: '0.123.21' },
  'be-happy': { voice: 'ukulele', key: 62, bpm: 116, chords: '14151451', figure: '3.23.412' },
  'happy-inspiration': { voice: 'piano', key: 56, bpm: 76, chords: '13461451', figure: '0.2.432.' },
  hawaiian: { voice: 'ukulele', key: 60, bpm: 80, chords: '11412551', figure: '0.21.321' },
  'inspiring-cinematic': { voice: 'strings', key: 57, bpm: 72, chords: '66414551', figure: '0.2.3.4.' },
  'happy-120': { voice: 'bells', key: 64, bpm: 120, chords: '15461451', figure: '03243142' },
}

const MAJOR = [0, 2, 4, 5, 7, 9, 11]

function compose({ voice, key, bpm, chords, figure }) {
  const { harmonics, attack, decay } = VOICES[voice]
  const eighth = 30 / bpm
  const samples = new Float32Array(Math.ceil(chords.length * 8 * eighth * RATE))

  // A note that outlasts the end continues at the start, so the tune loops without a gap.
  function play(start, degree, step, octave, level) {
    const note = key + 12 * (octave + Math.floor(step / 3)) + MAJOR[(degree + 2 * (step % 3)) % 7]
    const hertz = 440 * 2 ** ((note - 69) / 12)
    for (let at = 0; at < (7 / decay) * RATE; at++) {
      const time = at / RATE
      const tone = harmonics.reduce(
        (sum, strength, index) =>
          sum +
          strength * Math.sin(2 * Math.PI * hertz * (index + 1) * time) * Math.exp(-decay * time * (1 + index / 3)),
        0,
      )
      samples[(Math.round(start * RATE) + at) % samples.length] += level * Math.min(1, time / attack) * tone
    }
  }

  chords.split('').forEach((chord, bar) => {
    const [degree, start] = [Number(chord) - 1, bar * 8 * eighth]
    play(start, degree, 0, -1, 0.8)
    play(start + 4 * eighth, degree, 2, -1, 0.5)
    figure.split('').forEach((step, beat) => {
      if (step !== '.') play(start + beat * eighth, degree, Number(step), 0, beat % 2 ? 0.5 : 0.7)
    })
  })
  const peak = samples.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0)
  return wav((time) => (0.6 * samples[Math.round(time * RATE)]) / peak, samples.length / RATE, RATE)
}

for (const [id, tune] of Object.entries(TUNES))
  execFileSync('lame', ['--quiet', '-b', '32', '-', `${FOLDER}/${id}.mp3`], { input: compose(tune) })
