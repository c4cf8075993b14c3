import type { FormElement } from '#shared/formspec/formSpec.ts'

import { nameField, REQUIRED, signatureField, textField } from './fields.ts'

/** For clients who may sign for themselves or through somebody else. The signature brings its date. */
export const clientOrRepresentativeSigns: FormElement[] = [
  nameField('signer_name', 'Name of the person signing'),
  textField('signer_relationship', 'Relationship to the client (“self” if that is you)', REQUIRED),
  signatureField('signature', 'Signature'),
]
