/*
 * Encrypts chat attachments on this computer and moves only the ciphertext to and from storage. An
 * upload asks the service for a grant, puts the encrypted bytes there and returns a record with
 * the blob id, key and iv. Opening takes that same record, asks for a download address and
 * reverses the steps. Nothing is kept between calls, so the record is all that links a stored blob
 * to its key.
 */
import { randomBytes } from 'node:crypto'

import type { HttpAnswer } from '#main/core/api/httpRequest.ts'
import { idInPath } from '#main/core/api/paths.ts'
import { succeeded } from '#main/core/api/succeeded.ts'
import { encryptBytes, decryptBytes } from '#main/core/crypto/aesGcm.ts'
import { toB64 } from '#main/core/crypto/base64.ts'
import { dataOf, type ApiRequest } from '#main/core/signedInRequest.ts'
import type { TeamChatFile } from '#shared/team/teamChat.ts'
import { errorCodeIn, recordOf, textOrNull } from '#shared/values/read.ts'

import { failed } from './teamChatRecords.ts'

const LONGEST_NAME = 200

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
    // A new 32-byte key for each upload, so the key carried by one message opens no other file.
    const key = randomBytes(32)
    const { iv, encrypted } = encryptBytes(key, bytes)
    // The service is told the ciphertext's length, since that is what storage receives; the
    // returned record gives the plain size instead.
    const answer = await request('/team/attachments/upload-url', {
      method: 'POST',
      body: { size_bytes: encrypted.length },
    })
    const grant = recordOf(dataOf(answer))
    const blob_id = textOrNull(grant.blob_id)
    const isTooLarge = errorCodeIn(answer.data) === 'ATTACHMENT_TOO_LARGE'
    // A missing blob_id is what makes the upload fail; the error code only picks the wording.
    if (!blob_id) throw failed(isTooLarge ? 'Files must be 25 MB or smaller' : 'Couldn’t upload the file')
    // A rejected transfer and one that answers false end in the same message.
    if (!(await putToStorage(grant, encrypted).catch(() => false))) throw failed('Couldn’t upload the file')
    return { blob_id, name: name.slice(0, LONGEST_NAME), size: bytes.length, type, key: toB64(key), iv: toB64(iv) }
  }

  async function open(file: TeamChatFile): Promise<Buffer> {
    const answer = await request(`/team/attachments/${idInPath(file.blob_id)}/download-url`)
    const address = textOrNull(recordOf(dataOf(answer)).download_url)
    if (!address) throw failed(answer.status === 404 ? 'This file is no longer available' : 'Couldn’t open the file')
    const stored = await getFromStorage(address).catch(() => null)
    if (!stored || !succeeded(stored)) throw failed('Couldn’t open the file')
    const bytes = decryptBytes(Buffer.from(file.key, 'base64'), Buffer.from(file.iv, 'base64'), stored.bytes)
    // An empty Buffer is truthy, so an empty file still opens; only a missing result fails here.
    if (!bytes) throw failed('Couldn’t open the file')
    return bytes
  }

  return { upload, open }
}

export type TeamFiles = ReturnType<typeof createTeamFiles>
