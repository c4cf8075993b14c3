import { callSpeakerId } from './audioDevices.ts'

const REMOTE_AUDIO_ID = 'kivo-remote-audio'
/** The SDK's own element, for the sound while a placed call rings. */
const RINGBACK_ID = '_ringback'
const STREAM_POLL_MS = 200
const STREAM_WAIT_MS = 10_000

let polling: ReturnType<typeof setInterval> | undefined

const audioElement = (id: string) => document.querySelector<HTMLAudioElement>(`audio#${id}`)

/** The element that plays the far end. Each call looks the speaker up again: a headset may have been plugged in. */
export function ensureRemoteAudio(): HTMLAudioElement {
  const element =
    audioElement(REMOTE_AUDIO_ID) ??
    document.body.appendChild(Object.assign(document.createElement('audio'), { id: REMOTE_AUDIO_ID, autoplay: true }))
  void applySpeaker()
  return element
}

/** Sends calls to the chosen speaker, also one that is running. */
export async function applySpeaker(): Promise<void> {
  // The empty id is the default output.
  const sinkId = (await callSpeakerId()) ?? ''
  for (const id of [REMOTE_AUDIO_ID, RINGBACK_ID]) await audioElement(id)?.setSinkId(sinkId).catch(reportError)
}

export function attachRemoteStream(call: { readonly remoteStream: MediaStream | null }): void {
  const giveUpAt = Date.now() + STREAM_WAIT_MS
  function attach() {
    const stream = call.remoteStream
    if (stream || Date.now() >= giveUpAt) clearInterval(polling)
    if (!stream) return
    const element = ensureRemoteAudio()
    if (element.srcObject !== stream) element.srcObject = stream
    element.play().catch(() => {
      // The call ended before playback began.
    })
  }
  clearInterval(polling)
  polling = setInterval(attach, STREAM_POLL_MS)
  attach()
}

export function silenceRemoteAudio(): void {
  clearInterval(polling)
  const element = audioElement(REMOTE_AUDIO_ID)
  if (!element) return
  element.srcObject = null
  element.pause()
}
