import {
  changedBusinessInfo,
  einOnFile,
  isSupportedEntityType,
  isWholeEin,
  type BusinessDetails,
} from '#shared/practice/businessDetails.ts'

import { isLongEnough } from './numberRules.ts'

/** What the carriers will ask for once the practice wants to text. */
export interface BusinessIdentity {
  legal_name: string
  entity_type: string
  ein: string
  website: string
}

/** "12-3456789", as it is typed. */
export function formatEin(typed: string): string {
  const digits = typed.replace(/\D/g, '').slice(0, 9)
  return digits.length > 2 ? `${digits.slice(0, 2)}-${digits.slice(2)}` : digits
}

/** Whatever was typed stays, also when the stored record arrives afterwards. */
export function identityFrom(
  typed: Partial<BusinessIdentity>,
  stored: BusinessDetails | undefined,
  practiceName: string,
): BusinessIdentity {
  const { legal_name, entity_type = '', ein = '', website = '' } = stored ?? {}
  return {
    legal_name: legal_name || practiceName,
    entity_type: isSupportedEntityType(entity_type) ? entity_type : '',
    ein,
    website,
    ...typed,
  }
}

/** An EIN of which the service only gives the last digits isn't asked for again. */
export function isIdentityComplete(identity: BusinessIdentity, stored: BusinessDetails | undefined): boolean {
  if (stored?.brand_registered) return true
  const { legal_name, entity_type, ein } = identity
  const hasEin = isWholeEin(ein) || (!ein.trim() && !!stored && einOnFile(stored) !== '')
  return isLongEnough(legal_name) && isSupportedEntityType(entity_type) && hasEin
}

/** What a save sends. An empty field leaves what is stored. */
export function identityChanges(identity: BusinessIdentity, stored: BusinessDetails): Partial<BusinessDetails> {
  const filled = Object.entries(identity).filter(([, text]) => text.trim())
  return changedBusinessInfo(stored, Object.fromEntries(filled), { brandRegistered: stored.brand_registered === true })
}
