/*
 * Opens stored voicemail audio for playback or for saving as an MP3 file. Both ways read the
 * stored row and share one decryption step, but report trouble differently: playback logs it and
 * answers null, while a download throws an error that names the cause. A download also needs the
 * user's password, which is checked before the audio is read.
 */
import type { startSaving } from '#main/core/desktop/startSaving.ts'
import { shortError, type LogEvent } from '#main/core/logEvent.ts'
import type { OpenSealed } from '#main/lines/feed/openSealed.ts'
import type { VoicemailAudio } from '#shared/calls/callHistory.ts'
import { recordOf, textOf } from '#shared/values/read.ts'

import type { VoicemailsStore } from './voicemailsStore.ts'

/** An ID3 tag or an MP3 frame header, in base64. */
const PLAIN_AUDIO = /^(SUQz|\/\+N|\/\/u)/

export interface VoicemailAudioDeps {
  voicemails: VoicemailsStore
  open: OpenSealed['openSealedForLine']
  /** Rejects when the password couldn't be checked. */
  verifyPassword: (password: string) => Promise<boolean>
  startSaving: typeof startSaving
  info: LogEvent
  warn: LogEvent
  error: LogEvent
}

export function createVoicemailAudio({ voicemails, open, info, warn, error, ...deps }: VoicemailAudioDeps) {
  // Gives base64 audio, which may be empty when the opened payload carries none, so both callers
  // check for that.
  function decryptAudioPayload({ line_id, audio }: { line_id: string; audio: string }): string {
    try {
      return textOf(recordOf(open(line_id, { ciphertext_b64: audio })).audio_b64)
    } catch (failure) {
      // Checked second: a sealed box starts with random bytes, and now and then those look like an MP3 header.
      if (PLAIN_AUDIO.test(audio)) return audio
      // Audio that is neither sealed for this line nor plain fails with the original decryption
      // error.
      throw failure
    }
  }

  /** For playback. The opened audio never reaches the disk. */
  function getDecryptedAudio(voicemailId: string): VoicemailAudio | null {
    const ids = { voicemail_id: voicemailId }
    const stored = voicemails.audio(voicemailId)
    if (!stored?.audio) {
      // Tells an unknown voicemail from one that is stored without audio. The page gets null for
      // both.
      warn(stored ? 'voicemail_no_audio' : 'voicemail_not_found', ids)
      return null
    }
    try {
      const audio_b64 = decryptAudioPayload(stored)
      if (audio_b64) return { audio_b64, duration_s: stored.duration_s, mime: 'audio/mpeg' }
      warn('voicemail_empty_audio', ids)
    } catch (failure) {
      error('voicemail_decrypt_failed', { ...ids, line_id: stored.line_id, error: shortError(failure) })
    }
    return null
  }

  async function downloadAudio(voicemailId: string, password: string) {
    if (!voicemailId || !password) throw new Error('voicemail_id and password required')
    const save = deps.startSaving()
    // A wrong password gives false and this error. When the check itself fails, its own error
    // reaches the caller instead.
    if (!(await deps.verifyPassword(password))) throw new Error('incorrect_password')
    const stored = voicemails.audio(voicemailId)
    if (!stored?.audio) throw new Error('voicemail_not_found')
    const bytes = Buffer.from(decryptAudioPayload(stored), 'base64')
    // Decoding base64 in Node skips invalid characters instead of throwing, so the length shows
    // whether anything came out. An empty text gives 0 bytes and stops here, before a save dialog
    // opens.
    if (bytes.length === 0) throw new Error('voicemail_audio_empty')
    const name = `voicemail-${voicemailId}.mp3`
    const saved = await save({ title: 'Save Voicemail', name, isNeutral: true, filterName: 'Audio', bytes })
    if ('error' in saved) throw new Error(saved.error)
    // Closing the dialog is a normal result, not an error, and isn't logged as a download.
    if ('canceled' in saved) return { saved: false } as const
    info('voicemail_downloaded', { voicemail_id: voicemailId })
    return { saved: true, path: saved.path } as const
  }

  return { getDecryptedAudio, downloadAudio }
}
