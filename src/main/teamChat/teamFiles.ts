import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'

import type { HttpAnswer } from '#main/core/api/httpRequest.ts'
import { succeeded } from '#main/core/api/succeeded.ts'
import { dataOf, type ApiRequest } from '#main/core/signedInRequest.ts'
import { errorCodeIn, recordOf, textOrNull } from '#shared/read.ts'
import type { TeamChatFile } from '#shared/teamChat.ts'

import { failed } from './teamChatRecords.ts'

const ALGORITHM = 'aes-256-gcm'
const TAG_BYTES = 16
const LONGEST_NAME = 200

/** The ciphertext ends with its tag. */
function encryptFile(bytes: Uint8Array): { ciphertext: Buffer; key: string; iv: string } {
  const [key, iv] = [randomBytes(32), randomBytes(12)]
  const cipher = createCipheriv(ALGORITHM, key, iv)
  const ciphertext = Buffer.concat([cipher.update(bytes), cipher.final(), cipher.getAuthTag()])
  return { ciphertext, key: key.toString('base64'), iv: iv.toString('base64') }
}

/** Throws when the file was changed or belongs to another key. */
function decryptFile(ciphertext: Buffer, { key, iv }: Pick<TeamChatFile, 'key' | 'iv'>): Buffer {
  const decipher = createDecipheriv(ALGORITHM, Buffer.from(key, 'base64'), Buffer.from(iv, 'base64'), {
    authTagLength: TAG_BYTES,
  })
  decipher.setAuthTag(ciphertext.subarray(-TAG_BYTES))
  return Buffer.concat([decipher.update(ciphertext.subarray(0, -TAG_BYTES)), decipher.final()])
}

export interface TeamFilesDeps {
  request: ApiRequest
  putToStorage: (grant: unknown, bytes: Uint8Array) => Promise<boolean>
  getFromStorage: (address: string) => Promise<HttpAnswer>
}

/** The storage holds only ciphertext; each file's key travels inside its sealed message. */
export function createTeamFiles({ request, putToStorage, getFromStorage }: TeamFilesDeps) {
  async function upload({
    name,
    type,
    bytes,
  }: {
    name: string
    type: string
    bytes: Uint8Array
  }): Promise<TeamChatFile> {
    const { ciphertext, key, iv } = encryptFile(bytes)
    const answer = await request('/team/attachments/upload-url', {
      method: 'POST',
      body: { size_bytes: ciphertext.length },
    })
    const grant = recordOf(dataOf(answer))
    const blob_id = textOrNull(grant.blob_id)
    const isTooLarge = errorCodeIn(answer.data) === 'ATTACHMENT_TOO_LARGE'
    if (!blob_id) throw failed(isTooLarge ? 'Files must be 25 MB or smaller' : 'Couldn’t upload the file')
    if (!(await putToStorage(grant, ciphertext).catch(() => false))) throw failed('Couldn’t upload the file')
    return { blob_id, name: name.slice(0, LONGEST_NAME), size: bytes.length, type, key, iv }
  }

  async function open(file: TeamChatFile): Promise<Buffer> {
    const answer = await request(`/team/attachments/${encodeURIComponent(file.blob_id)}/download-url`)
    const address = textOrNull(recordOf(dataOf(answer)).download_url)
    if (!address) throw failed(answer.status === 404 ? 'This file is no longer available' : 'Couldn’t open the file')
    const stored = await getFromStorage(address).catch(() => null)
    if (!stored || !succeeded(stored)) throw failed('Couldn’t open the file')
    try {
      return decryptFile(stored.bytes, file)
    } catch {
      throw failed('Couldn’t open the file')
    }
  }

  return { upload, open }
}

export type TeamFiles = ReturnType<typeof createTeamFiles>
