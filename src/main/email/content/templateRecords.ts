/*
 * Checks raw template rows and field names before other code uses them. A row without a sound id,
 * name, way of sending or version becomes null, and a list leaves it out, while its other parts
 * fall back to defaults.
 */
import type { EmailTemplate, TemplateFields } from '#shared/email/emailTemplates.ts'
import { isRecordObject, listOf, oneOf, RECORD_ID, recordOf, textOr, textsIn } from '#shared/values/read.ts'

const recordOrNull = (value: unknown) => (isRecordObject(value) ? value : null)

export function templateOf(raw: unknown): EmailTemplate | null {
  const row = recordOf(raw)
  const { id, name, version } = row
  const sendsAs = oneOf(['regular', 'secure'], row.sends_as)
  if (typeof id !== 'string' || !RECORD_ID.test(id) || typeof name !== 'string' || !sendsAs) return null
  // A later save or archive sends this number back, so 0, 1.5 and the text "3" are all refused.
  if (typeof version !== 'number' || !Number.isInteger(version) || version < 1) return null
  return {
    id,
    name,
    sends_as: sendsAs,
    secure_only: row.secure_only === true,
    subject: textOr(row.subject, null),
    spec: recordOrNull(row.spec),
    secure: recordOrNull(row.secure),
    origin: textOr(row.origin, 'practice'),
    used_in: textsIn(row.used_in),
    edited: row.edited === true,
    version,
    archived: row.archived === true,
    updated_at: textOr(row.updated_at, null),
  }
}

export const templatesOf = (rows: unknown): EmailTemplate[] => listOf(rows).flatMap((row) => templateOf(row) ?? [])

export function fieldsOf(raw: unknown): TemplateFields {
  const { regular, secure } = recordOf(raw)
  // Unfit names are dropped one by one: first_name stays, while first-name and names over 40
  // characters go.
  const names = (value: unknown) => textsIn(value).filter((name) => /^[a-z_]{1,40}$/.test(name))
  return { regular: names(regular), secure: names(secure) }
}
