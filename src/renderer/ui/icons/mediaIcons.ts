/*
 * Builds the media icons as the module loads: each call hands pathIcon a short name, a label in
 * words and the same undrawn object, with no setting overridden.
 */
import { pathIcon } from './pathIcon.ts'
import { undrawn } from './undrawn.ts'

export const PlayIcon = pathIcon('play', 'Play', undrawn)
export const PauseIcon = pathIcon('pause', 'Pause', undrawn)
export const StopIcon = pathIcon('stop', 'Stop', undrawn)
export const RecordIcon = pathIcon('record', 'Recording', undrawn)
export const MicIcon = pathIcon('mic', 'Microphone', undrawn)
export const SpeakerIcon = pathIcon('speaker', 'Sound / speaker', undrawn)
export const MusicIcon = pathIcon('music', 'Hold music', undrawn)
export const VideoIcon = pathIcon('video', 'Video visit', undrawn)
