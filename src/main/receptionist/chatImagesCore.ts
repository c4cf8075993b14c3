/*
 * Uploads and removes the two pictures of the website chat. An upload takes three steps in a fixed
 * order: initiate asks for a place to store the file, the bytes go to that place, and finalize
 * reports where they are. The session is watched from before the first step until just before the
 * last. Failures carry a code from CHAT_IMAGE_CODES, apart from a missing session and a failed
 * removal, which have texts of their own.
 */
import type { putToStorage } from '#main/core/api/fileStorage.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import type { ApiRequest, ServiceAnswer } from '#main/core/signedInRequest.ts'
import type { PictureFile } from '#shared/files/pictureFile.ts'
import {
  CHAT_AVATAR_DEFAULT,
  CHAT_IMAGE_CODES,
  checkChatImageFile,
  type ChatImageFailureKind,
  type ChatImageKind,
  type ChatImageRemoval,
} from '#shared/messages/chatPictures.ts'
import { errorCodeIn, errorMessageIn, isRecordObject, recordOf, textOrNull } from '#shared/values/read.ts'

export interface ChatImagesDeps {
  request: ApiRequest
  putToStorage: typeof putToStorage
  /**
   * Called when an upload starts; the function it returns says later whether that session is still
   * the current one.
   */
  epochGuard: () => () => boolean
  warn: LogEvent
}

const STORAGE_TIMEOUT_MS = 30_000

/**
 * Codes that aren't listed go on to the checks of status and message in refusalIn.
 */
const SERVER_CODES = new Map<string, ChatImageFailureKind>([
  ['FILE_TOO_LARGE', 'too_large'],
  ['UNSUPPORTED_TYPE', 'wrong_type'],
  ['FILE_REJECTED', 'rejected'],
  ['MALWARE_DETECTED', 'rejected'],
  ['UPLOAD_FAILED', 'failed'],
  ['FILE_SCAN_UNAVAILABLE', 'failed'],
])

const failure = (kind: ChatImageFailureKind, detail: string = kind) => new Error(`${CHAT_IMAGE_CODES[kind]}: ${detail}`)

type Step = 'initiate' | 'finalize'

function refusalIn(step: Step, { status, data }: ServiceAnswer): Error {
  const code = errorCodeIn(data) ?? ''
  if (code === 'NO_SESSION') return new Error('not_authenticated')
  const kind = SERVER_CODES.get(code)
  if (kind) return failure(kind, `${step} ${code}`)
  if (status === 413) return failure('too_large', step)
  // The content type is sent with initiate, so only there is a 400 read as being about it.
  // "Unsupported file" matches the pattern and gives wrong_type; the same answer to finalize gives
  // failed.
  const aboutType = step === 'initiate' && status === 400 && /supported|content_type/i.test(errorMessageIn(data) ?? '')
  return aboutType ? failure('wrong_type', step) : failure('failed', `${step} ${status || code}`)
}

/** The photo and the logo of the chat on the practice's website. Finishing an upload also puts the picture into use. */
export function createChatImages({ request, putToStorage, epochGuard, warn }: ChatImagesDeps) {
  const pathOf = (kind: ChatImageKind) => `/practice/chatbot-${kind}`

  // An answer that lacks one of the needed texts, or has it empty, isn't usable, so later steps
  // can rely on them.
  async function ask(kind: ChatImageKind, step: Step, body: object, needed: string[]) {
    const usable = (data: unknown) => needed.every((name) => textOrNull(recordOf(data)[name]))
    const answer = await request(`${pathOf(kind)}/${step}`, { method: 'POST', body, usable })
    if (answer.outcome !== 'done') throw refusalIn(step, answer)
    return recordOf(answer.data)
  }

  async function upload(kind: ChatImageKind, { mime, dataB64 }: PictureFile): Promise<{ url: string }> {
    const bytes = Buffer.from(dataB64, 'base64')
    // Measures the decoded bytes and not the text: four Base64 characters stand for up to three
    // bytes.
    const problem = checkChatImageFile(kind, { type: mime, size: bytes.length })
    if (problem) throw failure(problem)
    if (bytes.length === 0) throw failure('failed', 'empty file')
    // Taken before the first request, so that a change of session during any later step is
    // noticed.
    const isCurrent = epochGuard()
    const about = { content_type: mime, size_bytes: bytes.length }
    const grant = await ask(kind, 'initiate', about, ['upload_url', 'gcs_path'])
    // Without headers from the service, the type told to initiate is sent to storage as well.
    const place = { ...grant, upload_headers: grant.upload_headers ?? { 'Content-Type': mime } }
    // The time limit is for storing alone. A rejection, a timeout included, becomes a coded
    // failure here, and a false result does so below.
    const stored = await putToStorage(place, bytes, AbortSignal.timeout(STORAGE_TIMEOUT_MS)).catch((error: unknown) => {
      throw failure('failed', String(error))
    })
    if (!stored) throw failure('failed', 'storage')
    // Finalized in a later session, the picture would become another practice's.
    if (!isCurrent()) throw failure('failed', 'session ended')
    const { url } = await ask(kind, 'finalize', { gcs_path: grant.gcs_path }, ['url'])
    return { url: String(url) }
  }

  async function remove(kind: ChatImageKind): Promise<ChatImageRemoval> {
    const { status, outcome, data } = await request(pathOf(kind), { method: 'DELETE' })
    if (errorCodeIn(data) === 'NO_SESSION') throw new Error('not_authenticated')
    // Read as a service that can't delete pictures, so the caller gets supported: false and no
    // exception. The missing session is checked first, whatever its status.
    if (status === 404) {
      warn('chatbot_image_delete_unsupported', { kind })
      return { supported: false }
    }
    if (outcome !== 'done') throw new Error(`AVATAR_REMOVE_FAILED: ${status || errorCodeIn(data)}`)
    // The avatar id is looked for in the record first, then beside it.
    const { data: record, avatar_id } = recordOf(data)
    const config = isRecordObject(record) ? record : null
    const avatar = textOrNull(config?.avatar_id) ?? textOrNull(avatar_id)
    // 'custom' stands for an uploaded photo, so it is not passed on after a removal: { data: {
    // avatar_id: 'custom' } } gives CHAT_AVATAR_DEFAULT.
    return { supported: true, avatar_id: avatar && avatar !== 'custom' ? avatar : CHAT_AVATAR_DEFAULT, config }
  }

  return {
    uploadAvatar: async (file: PictureFile) => ({ ...(await upload('avatar', file)), avatar_id: 'custom' as const }),
    uploadLogo: (file: PictureFile) => upload('logo', file),
    removeAvatar: () => remove('avatar'),
    removeLogo: () => remove('logo'),
  }
}
