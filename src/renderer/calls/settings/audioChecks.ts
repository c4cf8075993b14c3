// What lets a person check a microphone and a speaker before a call.
import { useEffect, useState } from 'react'

import { deviceIdOf } from '#renderer/calls/sound/audioDevices.ts'

/**
 * Used for the sample buffer too, because the analyser's time data has as many samples as its
 * fftSize.
 */
const ANALYSER_SIZE = 512

async function measure(microphone: string | null, onLevel: (level: number) => void, stopped: AbortSignal) {
  const id = await deviceIdOf('audioinput', microphone)
  const stream = await navigator.mediaDevices.getUserMedia({ audio: id ? { deviceId: { exact: id } } : true })
  const release = () => stream.getTracks().forEach((track) => track.stop())
  // Listening may have ended while the microphone was being opened. The abort has then already
  // fired, and a listener added now would never run, so the tracks are stopped directly.
  if (stopped.aborted) return release()
  stopped.addEventListener('abort', release)

  const context = new AudioContext()
  stopped.addEventListener('abort', () => void context.close())
  const analyser = new AnalyserNode(context, { fftSize: ANALYSER_SIZE })
  context.createMediaStreamSource(stream).connect(analyser)
  const samples = new Uint8Array(ANALYSER_SIZE)
  function read() {
    if (stopped.aborted) return
    analyser.getByteTimeDomainData(samples)
    // Silence is 128 in byte samples, so the peak is the greatest distance from it. A peak of 32
    // gives 0.5; 64 or more gives the full 1.
    const peak = samples.reduce((most, sample) => Math.max(most, Math.abs(sample - 128)), 0)
    onLevel(Math.min(1, peak / 64))
    requestAnimationFrame(read)
  }
  read()
}

/** A microphone's live level from 0 to 1. It is open only while `listening`; one that can't be opened reads 0. */
export function useLevel(microphone: string | null, listening: boolean): number {
  const [level, setLevel] = useState(0)
  useEffect(() => {
    if (!listening) return
    const stop = new AbortController()
    // Aborting on a failure also releases a microphone that was opened before a later step failed.
    measure(microphone, setLevel, stop.signal).catch(() => stop.abort())
    return () => {
      stop.abort()
      setLevel(0)
    }
  }, [microphone, listening])
  return level
}

export async function playTestTone(speaker: string | null): Promise<void> {
  const context = new AudioContext() as AudioContext & { setSinkId?: (id: string) => Promise<void> }
  const id = await deviceIdOf('audiooutput', speaker)
  // A speaker that refuses leaves the tone to the default one.
  if (id) await context.setSinkId?.(id).catch(() => {})
  // Read after the waits above, so that the fade and the tone are timed from when they can really
  // begin.
  const start = context.currentTime
  const fade = new GainNode(context)
  fade.gain.setValueAtTime(0.25, start).linearRampToValueAtTime(0, start + 0.8)
  const tone = new OscillatorNode(context, { frequency: 660 })
  tone.connect(fade).connect(context.destination)
  tone.start(start)
  tone.stop(start + 0.85)
  // Leaves time for the tone, which ends after 850 ms, before the context closes.
  setTimeout(() => void context.close(), 1200)
}
