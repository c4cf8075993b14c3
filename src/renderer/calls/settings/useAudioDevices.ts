import { listAudioDevices } from '#renderer/calls/sound/audioDevices.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'

function onDeviceChange(changed: () => void) {
  navigator.mediaDevices.addEventListener('devicechange', changed)
  return () => navigator.mediaDevices.removeEventListener('devicechange', changed)
}

/** The names of this computer's microphones and speakers, which follow whatever is plugged in. */
export const useAudioDevices = () =>
  useLoad({
    key: ['calls', 'audioDevices'],
    load: listAudioDevices,
    live: { subscribe: onDeviceChange, pollMs: false },
  })
