/*
 * Knows the companies a number can be with and works out which one a carrier name points to.
 * detectSource tries the company rules first and the network rules after them; its result feeds
 * the sentence of detectionNote and, through preselect, the picker's first choice. A network is
 * never preselected, because the person pays some other company that runs on it. A choice that was
 * saved takes precedence over detection.
 */
import type { PortRecord } from '#shared/lines/porting.ts'

/**
 * These ids are compared with the `source` of saved requests, so renaming one would leave such
 * requests without a match.
 */
export type SourceId =
  | 'google_voice'
  | 'att'
  | 'verizon'
  | 't_mobile'
  | 'ringcentral'
  | 'spruce'
  | 'ooma'
  | 'vonage'
  | 'grasshopper'
  | 'local_phone_company'
  | 'other'

/**
 * The first two belong to Google Voice, the last two to AT&T and Verizon.
 */
export type SourceVariant = 'personal' | 'workspace' | 'mobile' | 'landline'

/** Where a number can be now. */
export interface CarrierSource {
  id: SourceId
  name: string
  sub: string
  /**
   * Empty for a company without variants; defaultVariant then gives null for it.
   */
  variants: readonly SourceVariant[]
  /** It has no bills, so a screenshot is the proof of the number. */
  screenshotProof: boolean
  /** What the account form says as the carrier; null where the person has to name the company. */
  carrierName: string | null
}

/**
 * Fills in the usual case: no variants, proof by bill, and the name as the carrier. `more` is
 * spread last, so an explicit `carrierName: null` replaces the name.
 */
const source = (
  id: SourceId,
  name: string,
  sub: string,
  more: Partial<Pick<CarrierSource, 'variants' | 'screenshotProof' | 'carrierName'>> = {},
): CarrierSource => ({ id, name, sub, variants: [], screenshotProof: false, carrierName: name, ...more })

/** In the order of the picker. */
export const SOURCES: readonly CarrierSource[] = [
  source('google_voice', 'Google Voice', 'Unlock it in Google Voice ($3), then your voicemail PIN', {
    variants: ['personal', 'workspace'],
    screenshotProof: true,
  }),
  source('att', 'AT&T', 'Mobile, home or business line', { variants: ['mobile', 'landline'] }),
  source('verizon', 'Verizon', 'Mobile, Fios or business line', { variants: ['mobile', 'landline'] }),
  source('t_mobile', 'T-Mobile', 'Transfer PIN from the T-Life app'),
  source('ringcentral', 'RingCentral', 'Company address and Super Admin from RingCentral'),
  source('spruce', 'Spruce Health', 'Spruce sends you the details in the app'),
  source('ooma', 'Ooma', 'Call Ooma for the account details'),
  source('vonage', 'Vonage', 'No PIN needed for business accounts'),
  source('grasshopper', 'Grasshopper', 'Ask Grasshopper for your account record'),
  source('local_phone_company', 'A local phone company', 'A landline from AT&T, Frontier, CenturyLink, Windstream…', {
    carrierName: null,
  }),
  source('other', 'Something else', 'We’ll show what to ask any provider for', { carrierName: null }),
]

/**
 * Keyed by string rather than SourceId, because saved records and callers pass plain strings.
 */
const SOURCE_BY_ID: ReadonlyMap<string, CarrierSource> = new Map(SOURCES.map((entry) => [entry.id, entry]))

/**
 * Gives undefined for an id that isn't in SOURCES, so callers have to handle a missing entry.
 */
export const sourceInfo = (id: string | null | undefined): CarrierSource | undefined => SOURCE_BY_ID.get(id ?? '')

/** The variant to assume when none is saved. */
function defaultVariant(id: string | null, wireless: boolean): SourceVariant | null {
  // Google Voice doesn't depend on `wireless`; a personal account is assumed until the person says
  // otherwise.
  if (id === 'google_voice') return 'personal'
  if (id === 'att' || id === 'verizon') return wireless ? 'mobile' : 'landline'
  return null
}

/**
 * `kind` tells the cases apart, so the source can be read for a company alone and the network's
 * name for a network alone.
 */
export type CarrierDetection =
  | { kind: 'company'; source: SourceId; variant: SourceVariant | null; name: string }
  /** The wholesale network that the number runs on, which isn't the company that the practice pays. */
  | { kind: 'network'; network: string }
  | { kind: 'unknown' }

// A Bell company is AT&T, so it stands before the words that any local phone company has in its name.
const COMPANY_RULES: readonly [words: RegExp, source: SourceId][] = [
  [/google/i, 'google_voice'],
  [/ringcentral/i, 'ringcentral'],
  [/spruce/i, 'spruce'],
  [/\booma\b/i, 'ooma'],
  [/vonage/i, 'vonage'],
  [/grasshopper/i, 'grasshopper'],
  [/t-mobile|tmobile|omnipoint|metro ?pcs/i, 't_mobile'],
  [/verizon|cellco|mci\b/i, 'verizon'],
  [
    /at&t|at & t|cingular|southwestern bell|pacific bell|bellsouth|(illinois|ohio|michigan|indiana|wisconsin|nevada) bell/i,
    'att',
  ],
  [
    /frontier|centurylink|lumen|qwest|windstream|consolidated communications|brightspeed|cincinnati bell|telephone co/i,
    'local_phone_company',
  ],
]

/**
 * The first match wins. The general word “clec” stands last so that 'BANDWIDTH.COM CLEC, LLC - TX'
 * gives 'Bandwidth'. Null means that the rule has no name of its own and the carrier's is tidied
 * up instead.
 */
const NETWORK_RULES: readonly [words: RegExp, network: string | null][] = [
  [/bandwidth/i, 'Bandwidth'],
  [/onvoy|inteliquent|sinch/i, 'Onvoy (Inteliquent)'],
  [/level ?3/i, 'Level 3'],
  [/peerless/i, 'Peerless Network'],
  [/telnyx/i, 'Telnyx'],
  [/twilio/i, 'Twilio'],
  [/neutral tandem/i, 'Neutral Tandem'],
  [/\bclec\b/i, null],
]

/** "ACME NETWORKS CLEC - TX" becomes "Acme Networks Clec". */
const netName = (raw: string) =>
  raw
    .replace(/\s+-\s+[A-Z]{2}$/, '')
    .toLowerCase()
    .replace(/\b[a-z\d]/g, (first) => first.toUpperCase())

/** Reads the carrier name that the number check found. */
export function detectSource(carrierName: string | null | undefined, wireless: boolean): CarrierDetection {
  // A missing name and one of blanks both end up matching no rule, and so as unknown.
  const found = carrierName?.trim() ?? ''
  // Companies come before networks: 'GOOGLE (GRAND CENTRAL) BWI - BANDWIDTH.COM' is Google Voice,
  // though Bandwidth is in the name. Within the list the first match counts, so 'SOUTHWESTERN BELL
  // TELEPHONE CO - TX' is AT&T before “telephone co” is tried. The patterns must stay without the
  // g flag, which would make test() remember a position between calls.
  const company = sourceInfo(COMPANY_RULES.find(([words]) => words.test(found))?.[1])
  if (company) {
    // The name is the one from SOURCES, not the raw carrier name: 'QWEST' is shown as 'A local
    // phone company'.
    return { kind: 'company', source: company.id, variant: defaultVariant(company.id, wireless), name: company.name }
  }
  const network = NETWORK_RULES.find(([words]) => words.test(found))
  // 'BRIGHT VOICE CLEC, LLC - TX' meets the rule without a name. netName drops ' - TX' and sets
  // capitals, which gives 'Bright Voice Clec, Llc'.
  return network ? { kind: 'network', network: network[1] ?? netName(found) } : { kind: 'unknown' }
}

/** One sentence in three parts. */
export interface DetectionNote {
  lead: string
  /**
   * The part to stress, a company or network; null when there is nothing to name.
   */
  strong: string | null
  rest: string
}

/**
 * The spaces and commas between the parts are inside `lead` and `rest`, so the caller must join
 * them without adding any.
 */
export function detectionNote(
  detection: CarrierDetection,
  { wireless, fax }: { wireless: boolean; fax: boolean },
): DetectionNote {
  // Used when a company or network was found. The unknown case says nothing about the kind of
  // line.
  const kind = wireless ? 'mobile' : 'landline or VoIP'
  // Covers each kind without a default, so a new kind in CarrierDetection shows up as a type error
  // here.
  switch (detection.kind) {
    case 'company':
      return {
        lead: 'Our check says it’s with ',
        strong: detection.name,
        rest: `, ${kind}. Right? If you pay someone else for it, pick them instead.`,
      }
    case 'network':
      return {
        lead: 'Our check found the network it runs on: ',
        strong: detection.network,
        rest: `, ${kind}. Apps like Google Voice run on networks like this, so pick the company you actually use.`,
      }
    case 'unknown':
      return {
        lead: 'Our check couldn’t tell who it’s with. ',
        strong: null,
        rest: `Pick the company you pay for this ${fax ? 'fax number' : 'number'}.`,
      }
  }
}

/** What the picker starts with. */
export function preselect(port: Pick<PortRecord, 'source' | 'source_variant' | 'carrier_name_detected' | 'wireless'>): {
  source: string | null
  variant: string | null
} {
  // What the person chose counts more than what the check found: a saved 'google_voice' stays,
  // even if 'AT&T' was detected.
  if (port.source) {
    // A saved source may lack its variant. For 'att' on a wireless number, 'mobile' is filled in.
    return { source: port.source, variant: port.source_variant ?? defaultVariant(port.source, port.wireless) }
  }
  const detection = detectSource(port.carrier_name_detected, port.wireless)
  // A network or an unknown name leaves the picker empty, so that the person makes the choice.
  return detection.kind === 'company'
    ? { source: detection.source, variant: detection.variant }
    : { source: null, variant: null }
}
