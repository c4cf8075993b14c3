/*
 * Opens one file of a stored submission. The file's reference leads to a short request for a
 * download address, then to the encrypted blob, whose key and nonce are unsealed here and used in
 * a worker. Whatever fails on the way ends in null, with a warning that tells a failed download
 * from an unreadable box; a field or index without a file gives null silently.
 */
import sodium from 'sodium-native'

import { idInPath } from '#main/core/api/paths.ts'
import { succeeded } from '#main/core/api/succeeded.ts'
import { inWorker } from '#main/core/async/inWorker.ts'
import { quietly } from '#main/core/async/quietly.ts'
import { zero } from '#main/core/crypto/secretBytes.ts'
import { shortError } from '#main/core/logEvent.ts'
import { dataOf } from '#main/core/signedInRequest.ts'
import { listOf, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

import type { InboxDeps } from './inboxContext.ts'
import type { SecretBoxJob } from './secretBoxWorker.ts'
import { source } from './secretBoxWorker.ts?script'
import { fileNameOf, fileRefsFor } from './submissionAnswers.ts'
import type { StoredSubmission } from './submissionRecords.ts'

/**
 * Key and nonce are sealed together: 32 and 24 bytes, so 56.
 */
const SECRET_BYTES = sodium.crypto_secretbox_KEYBYTES + sodium.crypto_secretbox_NONCEBYTES

/** A client's file is a secret box whose key and nonce are sealed to each recipient's inbox. */
export function createAttachments({ request, download, keys, warn }: InboxDeps) {
  async function fetchBlob(blob_id: string): Promise<Buffer | null> {
    const answer = await request(`/blobs/${idInPath(blob_id)}/download-url`)
    const url = textOrNull(recordOf(dataOf(answer)).download_url)
    if (!url) {
      warn('forms_attachment_no_url', { blob_id, status: answer.status })
      return null
    }
    const blob = await download(url)
    if (succeeded(blob)) return blob.bytes
    warn('forms_attachment_download_failed', { blob_id, status: blob.status })
    return null
  }

  async function openBox(box: Buffer, sealedKeys: unknown): Promise<Uint8Array | null> {
    // As 1 or 0 it sorts this recipient's keys to the front; the others stay as fallbacks in their
    // order.
    const isMine = (key: Record<string, unknown>) => Number(key.recipient_key_id === keys.sub())
    const secrets = listOf(sealedKeys)
      .map(recordOf)
      .sort((one, other) => isMine(other) - isMine(one))
      .flatMap(({ sealed_key_b64 }) => {
        const secret = quietly(() => keys.openBytes(textOf(sealed_key_b64)))
        // A key that doesn't open, or has another length, adds nothing. The copy is needed because
        // the opened bytes are zeroed next.
        const copies = secret?.length === SECRET_BYTES ? [Uint8Array.from(secret)] : []
        zero(secret)
        return copies
      })
    // A box shorter than its authentication tag can't hold anything that opens.
    if (secrets.length === 0 || box.length < sodium.crypto_secretbox_MACBYTES) return null
    const job: SecretBoxJob = { box, secrets, from: import.meta.url }
    return inWorker(source, job, [box, ...secrets])
  }

  /** The bytes stay in memory. */
  return async function openAttachment({ payload }: StoredSubmission, fieldId: string, index: number) {
    const file = fileRefsFor(payload.fields, fieldId)[index]
    if (!file) return null
    const { blob_id } = file
    const box = await fetchBlob(blob_id).catch((error: unknown) => {
      warn('forms_attachment_download_failed', { blob_id, error: shortError(error) })
      return null
    })
    const data = box && (await openBox(box, file.sealed_keys))
    // A missing box was already warned about. An empty file is still returned, since an empty byte
    // array counts as true.
    if (box && !data) warn('forms_attachment_unreadable', { blob_id })
    return data && { name: fileNameOf(file), data }
  }
}
