// Plays a client without a browser: seals answers and files as the client's page does.
import { randomBytes } from 'node:crypto'

import sodium from 'sodium-native'

import { sealedTextTo } from '#standin/envelopes.ts'
import { timestamp, type World } from '#standin/world.ts'

import { publishedForm } from './formRecords.ts'
import { acceptSubmission, storeBlob, type SubmissionFacts } from './submissions.ts'

const recipientsOf = (world: World, formId: string) => publishedForm(world, formId)?.recipients ?? []

/** Uploads a file, and gives the reference that stands for it in a file answer's list. */
export function playUpload(world: World, formId: string, file: { name: string; type: string; bytes: Buffer }) {
  const secret = randomBytes(sodium.crypto_secretbox_KEYBYTES + sodium.crypto_secretbox_NONCEBYTES)
  const box = Buffer.alloc(file.bytes.length + sodium.crypto_secretbox_MACBYTES)
  sodium.crypto_secretbox_easy(box, file.bytes, secret.subarray(32), secret.subarray(0, 32))
  return {
    __kivo_file: true,
    blob_id: storeBlob(world, formId, box),
    file_name: file.name,
    content_type: file.type,
    size_bytes: file.bytes.length,
    sealed_keys: recipientsOf(world, formId).map(({ recipient_key_id, public_key_b64 }) => {
      const sealed = Buffer.alloc(secret.length + sodium.crypto_box_SEALBYTES)
      sodium.crypto_box_seal(sealed, secret, Buffer.from(public_key_b64, 'base64'))
      return { recipient_key_id, sealed_key_b64: sealed.toString('base64') }
    }),
  }
}

/** Gives the submission's id. A string in place of the answers is sealed as it is, as an attacker could. */
export function playSubmission(
  world: World,
  formId: string,
  fields: Record<string, unknown> | string,
  facts: SubmissionFacts = {},
): string {
  const json =
    typeof fields === 'string' ? fields : JSON.stringify({ form_id: formId, submitted_at: timestamp(world), fields })
  const envelopes = recipientsOf(world, formId).map(({ recipient_key_id }) => ({
    recipient_key_id,
    ...sealedTextTo(world, { scope_type: 'inbox', scope_id: recipient_key_id }, json),
  }))
  return acceptSubmission(world, formId, { envelopes }, facts).submission_id
}
