/*
 * Finds the carrier that belongs to a source and variant and turns it into the words that the
 * screens show. `guideFor` builds the checklist and stamps it with its source and variant, so that
 * `carrierOf` can later find the same carrier from the guide alone. `accountHints` relies on this
 * to add the carrier's own hints, as `fixHelp` does for its fixes. An unknown source ends at
 * `anyProvider`, so a guide is always returned.
 */
import type { PortRecord, ProofKind } from '#shared/lines/porting.ts'

import { anyProvider } from './carriers/anyProvider.ts'
import { attLandline, attMobile } from './carriers/att.ts'
import { googleVoicePersonal, googleVoiceWork } from './carriers/googleVoice.ts'
import { grasshopper } from './carriers/grasshopper.ts'
import { localCompany } from './carriers/localCompany.ts'
import { ooma } from './carriers/ooma.ts'
import { ringCentral } from './carriers/ringCentral.ts'
import { spruce } from './carriers/spruce.ts'
import { tMobile } from './carriers/tMobile.ts'
import { verizonLandline, verizonMobile } from './carriers/verizon.ts'
import { vonage } from './carriers/vonage.ts'
import type { AccountHints, Carrier, GuideContext, GuideField, GuideItem, PortingGuide } from './guideParts.ts'

/**
 * Each entry is a function of the variant, so that a missing or unknown variant still gives a
 * carrier: "att" with null is mobile, and "google_voice" with null is the personal account.
 * Entries that ignore the variant have a single guide.
 */
const CARRIERS = new Map<string | null, (variant: string | null) => Carrier>([
  ['google_voice', (variant) => (variant === 'workspace' ? googleVoiceWork : googleVoicePersonal)],
  ['att', (variant) => (variant === 'landline' ? attLandline : attMobile)],
  ['verizon', (variant) => (variant === 'landline' ? verizonLandline : verizonMobile)],
  ['t_mobile', () => tMobile],
  ['ringcentral', () => ringCentral],
  ['spruce', () => spruce],
  ['ooma', () => ooma],
  ['vonage', () => vonage],
  ['grasshopper', () => grasshopper],
  ['local_phone_company', () => localCompany],
])

type GuideKey = Pick<PortingGuide, 'source' | 'variant'>

/**
 * The `?.` skips the call when the source isn't in the map, and `??` then supplies the general
 * carrier.
 */
export const carrierOf = ({ source, variant }: GuideKey): Carrier => CARRIERS.get(source)?.(variant) ?? anyProvider

export const guideFor = (source: string | null, variant: string | null, context: GuideContext): PortingGuide => ({
  source,
  variant,
  ...carrierOf({ source, variant }).guide(context),
})

/** The company's name, or null for a guide that says "your provider" or "your phone company". */
export const companyOf = ({ carrier }: Pick<PortingGuide, 'carrier'>): string | null =>
  carrier.startsWith('your ') ? null : carrier

export function accountHints(guide: PortingGuide, port: Pick<PortRecord, 'wireless'>, phone: string): AccountHints {
  const { carrier, source } = guide
  // Decides both the flag and the default `pinHint`. Google Voice is required to give a PIN even
  // where the port isn't marked wireless.
  const pinRequired = port.wireless || source === 'google_voice'
  // The carrier's hints are spread last, so they win over the defaults above them. They are
  // partial: a key that a carrier leaves out keeps its default, and null means the form has
  // nothing to show or prefill for it.
  return {
    heading: `Your ${companyOf(guide) ?? 'carrier'} account`,
    intro: `Copy these exactly as ${carrier} has them. The new carrier checks each one.`,
    accountPrefill: null,
    accountNote: null,
    accountHint: 'On your bill or in your online account. It isn’t your phone number.',
    pinLabel: 'Account PIN or passcode',
    pinHint: pinRequired
      ? 'Mobile numbers need the transfer PIN from your carrier.'
      : 'Only if your carrier set one up.',
    pinRequired,
    btnPrefill: null,
    otherNumbersDefault: null,
    addressHint: null,
    passcode: null,
    username: null,
    ...carrierOf(guide).hints(phone),
  }
}

/** The words of the card where the proof of the number is uploaded. */
export interface ProofCopy {
  title: string
  checks: readonly [string, string]
  defaultType: ProofKind
  switchTo: { label: string; type: ProofKind }
}

/**
 * `type` is what has been chosen so far. Null or undefined gives the wording for a bill, even for
 * Google Voice, whose `defaultType` is "screenshot"; a caller that wants the default has to pass
 * it in.
 */
export function proofCopy(guide: PortingGuide, type: ProofKind | null | undefined): ProofCopy {
  const { source, variant } = guide
  const company = companyOf(guide)
  const google = source === 'google_voice'
  // Anything but "workspace" counts as personal, including null, which matches the choice made in
  // `CARRIERS`.
  const personal = google && variant !== 'workspace'
  const defaultType = google ? 'screenshot' : 'bill'

  if (type !== 'screenshot') {
    return {
      title: company ? `Upload a recent ${company} bill` : 'Upload a recent bill',
      checks: [
        'From the last 30 days',
        'A PDF from your online account, or a clear photo of the paper bill (up to 10 MB)',
      ],
      defaultType,
      switchTo: { label: 'No bill? Upload a screenshot of your online account', type: 'screenshot' },
    }
  }
  // Only a screenshot gets this far. A personal Google Voice account has to show that the number
  // is unlocked, and Spruce sends its details instead; the rest name the company, or say "online"
  // when the guide has no company name.
  return {
    title: personal
      ? 'Upload a screenshot of Google Voice showing your number unlocked'
      : source === 'spruce'
        ? 'Upload the porting details Spruce sent you'
        : `Upload a screenshot of your ${company ?? 'online'} account showing the number`,
    checks: [
      personal
        ? 'Settings › Account, with your number and “Number unlocked” on screen'
        : 'The number has to be on screen',
      'A PNG or JPEG screenshot, or a PDF (up to 10 MB)',
    ],
    defaultType,
    switchTo: {
      label: google ? 'Have a bill instead? Upload a bill' : 'Have a bill? Upload it instead',
      type: 'bill',
    },
  }
}

/** The checklist's item for a form field; `index` counts from 0. */
export function itemForField(guide: PortingGuide, field: GuideField): { item: GuideItem; index: number } | null {
  // The first item with the field wins if several share it. When none has it, the index is −1,
  // `items[-1]` is undefined and the result is null.
  const index = guide.items.findIndex((item) => item.field === field)
  const item = guide.items[index]
  return item ? { item, index } : null
}
