// Seals a client's answers and files to the practice's inbox keys, so that the host never sees them.
import sodium from 'libsodium-wrappers'

import { ALL_PARTS, filledParts, partKey, type FormValues } from '#renderer/formspec/answers/formValues.ts'
import { hasMark, readSignature } from '#renderer/formspec/answers/signatureAnswer.ts'
import { isWaitlistValue, slotIn } from '#renderer/formspec/booking/bookingValue.ts'
import { fileEntriesIn } from '#renderer/formspec/controls/renderFile.ts'
import type { SubmissionRecord } from '#renderer/formspec/page/renderForm.ts'
import type { FormSpec } from '#shared/formspec/formSpec.ts'
import {
  isSubscribeElement,
  isSubscribeOnSubmit,
  isSubscribeTextInput,
  type SubscribeElement,
} from '#shared/formspec/subscribe.ts'
import { recordOf, textOf } from '#shared/values/read.ts'
import type { ClientForm, SealedSubmission, SubmissionReceipt } from '#standin/forms/clientPage/contract.ts'

import { askHost } from './hostRequests.ts'

function sealedTo(publicKey: string, message: Uint8Array | string): string {
  const { ORIGINAL } = sodium.base64_variants
  return sodium.to_base64(sodium.crypto_box_seal(message, sodium.from_base64(publicKey, ORIGINAL)), ORIGINAL)
}

const newRequest = () => ({ id: crypto.randomUUID(), attempts: [] as { answers: FormValues; fields: string }[] })

export interface Sent {
  receipt: SubmissionReceipt
  /** What the practice got instead, when an earlier attempt with other answers had arrived. */
  earlierAnswers: FormValues | undefined
}

/** A tick box, and the older sign-up by sending, take the address from the form's e-mail question. */
function signupAddress(element: SubscribeElement, fields: FormValues): string {
  const answer = fields[element.id]
  if (isSubscribeTextInput(element)) return textOf(answer)
  return answer || isSubscribeOnSubmit(element) ? textOf(fields[element.email_field_id ?? '']) : ''
}

export function createSender({ form_id, recipients, follows_up }: ClientForm, spec: FormSpec, submitPath: string) {
  const uploaded = new WeakMap<File, object>()
  // An attempt may have arrived although its response was lost, so all of them share one id until a receipt comes.
  let pending = newRequest()

  async function upload(file: File): Promise<object> {
    const [key, nonce] = [sodium.crypto_secretbox_keygen(), sodium.randombytes_buf(sodium.crypto_secretbox_NONCEBYTES)]
    const box = sodium.crypto_secretbox_easy(new Uint8Array(await file.arrayBuffer()), nonce, key)
    const { blob_id } = await askHost<{ blob_id: string }>('POST', `/client/${form_id}/files`, box.slice())
    const reference = {
      __kivo_file: true,
      blob_id,
      file_name: file.name,
      content_type: file.type,
      size_bytes: file.size,
      sealed_keys: recipients.map(({ recipient_key_id, public_key_b64 }) => ({
        recipient_key_id,
        sealed_key_b64: sealedTo(public_key_b64, Uint8Array.of(...key, ...nonce)),
      })),
    }
    uploaded.set(file, reference)
    return reference
  }

  /** The answers as the inbox reads them: parts folded into records, files as references, unsigned signatures left out. */
  async function fieldsOf(answers: FormValues): Promise<FormValues> {
    const fields = new Map(Object.entries(answers))
    for (const { id, type } of spec.elements) {
      const value = fields.get(id)
      if (type === 'name' || type === 'address') {
        const parts = filledParts(answers, id, type)
        const whole = Object.values(parts).join(' ')
        for (const part of ALL_PARTS[type]) fields.delete(partKey(id, part))
        if (whole) fields.set(id, type === 'name' ? { ...parts, full_name: whole } : parts)
      }
      if (type === 'file' && value)
        fields.set(
          id,
          await Promise.all(fileEntriesIn(value).map(async ({ file }) => uploaded.get(file) ?? upload(file))),
        )
      if (type === 'signature' && !hasMark(readSignature(value))) fields.delete(id)
      if (type === 'scheduling' && !slotIn(value) && !isWaitlistValue(value)) fields.delete(id)
    }
    // In the form's order: the inbox takes the first name, address and number that it finds for the client's own.
    const order = spec.elements.map(({ id }) => id).filter((id) => fields.has(id))
    return Object.fromEntries([...order, ...fields.keys()].map((key) => [key, fields.get(key)]))
  }

  /** What travels beside the sealed answers: how to reach the client, the times they chose and the lists they join. */
  function openParts(fields: FormValues): Pick<SealedSubmission, 'contact' | 'bookings' | 'signups'> {
    const answered = (wanted: string) =>
      spec.elements.filter(({ id, type }) => type === wanted && Object.hasOwn(fields, id))
    const first = (type: string) => fields[answered(type)[0]?.id ?? '']
    const [name, phone] = [textOf(recordOf(first('name')).full_name), textOf(first('phone'))]
    return {
      ...(follows_up && { contact: { name, phone, email: textOf(first('email')) } }),
      bookings: answered('scheduling').map(({ id }) => ({
        element_id: id,
        choice: recordOf(fields[id]),
        client: { name, phone },
      })),
      signups: spec.elements.filter(isSubscribeElement).flatMap((element) => {
        const address = signupAddress(element, fields)
        return address ? { element_id: element.id, address, first_name: textOf(recordOf(first('name')).first) } : []
      }),
    }
  }

  return async function send({ __hp, __submit_elapsed_ms: _elapsed, ...answers }: SubmissionRecord): Promise<Sent> {
    await sodium.ready
    const fields = await fieldsOf(answers)
    const attempt = pending.attempts.push({ answers, fields: JSON.stringify(fields) }) - 1
    const payload = JSON.stringify({ form_id, submitted_at: new Date().toISOString(), fields })
    const submission: SealedSubmission = {
      request_id: pending.id,
      attempt,
      envelopes: recipients.map(({ public_key_b64, ...recipient }) => ({
        ...recipient,
        ciphertext_b64: sealedTo(public_key_b64, payload),
      })),
      ...openParts(fields),
      honeypot: __hp,
    }
    const receipt = await askHost<SubmissionReceipt>('POST', submitPath, JSON.stringify(submission))
    const accepted = pending.attempts[receipt.attempt ?? attempt]
    pending = newRequest()
    return { receipt, earlierAnswers: accepted?.fields === JSON.stringify(fields) ? undefined : accepted?.answers }
  }
}
