import { bodyOrThrow } from '#main/core/bodyOrThrow.ts'
import { requireSession } from '#main/core/requireSession.ts'
import { dataOf, signedInRequest } from '#main/core/signedInRequest.ts'
import type { HandlersOf } from '#main/ipc/handlers.ts'
import type { lines } from '#shared/ipcChannels/lines.ts'
import { recordOf, textOrNull } from '#shared/read.ts'

export const lineHandlers: Partial<HandlersOf<typeof lines>> = {
  LINES_GET_SETTINGS: async ({ lineId }) => {
    await requireSession()
    const answer = await signedInRequest(`/lines/${encodeURIComponent(lineId)}`)
    if (answer.status === 404) return null
    const body = bodyOrThrow('line_settings', answer)
    return recordOf(body).data ?? body
  },

  LINES_TTS_PREVIEW: async ({ voice, text }) => {
    await requireSession()
    const spoken = text ? `&text=${encodeURIComponent(text)}` : ''
    const path = `/lines/tts-preview?voice=${encodeURIComponent(voice)}${spoken}`
    const { base64_audio, mime } = recordOf(dataOf(await signedInRequest(path)))
    const [audio, kind] = [textOrNull(base64_audio), textOrNull(mime)]
    return audio && kind ? { base64_audio: audio, mime: kind } : null
  },
}
