import type { FormElement } from '#shared/formspec/formSpec.ts'

import { divider } from './content.ts'
import { dateField, nameField, OPTIONAL, signatureField } from './fields.ts'

/** The client, or a parent or guardian, signs. A second parent or guardian may. */
export const guardianSignatures = ({ secondDate = false } = {}): FormElement[] => [
  nameField('signer_name', 'Name of the client, parent or guardian'),
  dateField('signed_on', 'Date of the signature', true),
  signatureField('signer_signature', 'Signature of the client, parent or guardian'),
  divider(),
  nameField('second_signer_name', 'Name of the second parent or guardian (if any)', OPTIONAL),
  ...(secondDate ? [dateField('second_signed_on', 'Date of the second parent’s or guardian’s signature')] : []),
  signatureField('second_signer_signature', 'Signature of the second parent or guardian', OPTIONAL),
]
