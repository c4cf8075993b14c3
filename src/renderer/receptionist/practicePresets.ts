/*
 * Supplies what an AI receptionist starts from: a preset for each of six kinds of practice, the
 * choice of languages, and a default record. `presetOf` puts the presets together from the few
 * parts that differ, so the emergency instructions and privacy rules are worded alike in all of
 * them. The default record stands apart from the presets, with an empty prompt and greeting, and
 * is checked against `AiAssistantConfig` without losing its narrower type.
 */
import { EMERGENCY_VOICE_SENTENCE } from '#shared/calls/crisisHelp.ts'
import { SPECIALTY_LABELS, type PracticeSpecialty } from '#shared/practice/businessDetails.ts'
import type { AiAssistantConfig } from '#shared/practice/receptionist.ts'
import {
  BuildingIcon,
  HomeIcon,
  SpecialtyChiroIcon,
  SpecialtyMedicalIcon,
  SpecialtySpaIcon,
  SpecialtyTherapyIcon,
} from '#ui/icons/icons.ts'

/**
 * Ends the system prompt of every preset, so an edit here changes all of them. The text begins
 * with a line break, which together with the one before it in `systemPrompt` leaves a blank line
 * above the heading.
 */
const HIPAA_RULES = `
HIPAA COMPLIANCE — STRICT RULES:
- IMMEDIATELY inform the caller that they are speaking with an AI assistant
- DO NOT collect, ask for, or record any personal information including names, phone numbers, dates of birth, health conditions, insurance IDs, Social Security numbers, or any other identifying information
- DO NOT take messages — instead, direct callers to contact the office during business hours or leave a voicemail
- If a caller volunteers personal or health information, do not repeat it back, do not confirm it, and do not store it
- Never provide clinical advice, diagnoses, or treatment recommendations
- Never access or discuss client records or protected health information
- Always be respectful of caller privacy`

/**
 * The therapy and chiro presets hold this very array, while the medical one spreads it into a new
 * array. Adding to a preset's list in place would therefore change the other preset too, so copy
 * it first.
 */
const INSURERS = ['Aetna', 'Blue Cross Blue Shield', 'Cigna / Evernorth', 'UnitedHealthcare / Optum']

/** What the AI says and knows by the kind of practice, until somebody changes it. */
function presetOf(
  key: PracticeSpecialty,
  Icon: typeof BuildingIcon,
  place: string,
  about: string,
  defaults: { services: string[]; insurance: string[] },
) {
  // `place` and `about` are set into the middle of sentences, so they need their article and no
  // full stop: "You answer the phone of a medical practice." The labels are spread before `Icon`,
  // `systemPrompt` and `defaults`, which would win over a label field of the same name. The
  // greeting speaks the emergency sentence before it asks how it can help.
  return {
    key,
    ...SPECIALTY_LABELS[key],
    Icon,
    systemPrompt: `You answer the phone of ${place}. Callers mostly ask about ${about}. Answer in one or two short sentences, and only from what you were told about the practice. If you don’t know, say so.
If a caller might hurt themselves or someone else, or is in danger, tell them at once to hang up and call 911, or to call or text 988.
${HIPAA_RULES}`,
    defaults: {
      greeting: `Thank you for calling. You’re speaking with the practice’s AI assistant. ${EMERGENCY_VOICE_SENTENCE} How can I help you today?`,
      ...defaults,
    },
  }
}

/**
 * A key that isn't a `PracticeSpecialty` doesn't compile, but a specialty without a preset goes
 * unnoticed, so add both together. Empty lists mean that nothing is suggested: home care names no
 * services, and `custom` names neither services nor insurance.
 */
export const PRACTICE_PRESETS = [
  presetOf(
    'therapy',
    SpecialtyTherapyIcon,
    'a therapy and counseling practice',
    'first appointments, openings, fees, insurance and video sessions',
    { services: ['Individual therapy', 'Couples therapy', 'Family therapy'], insurance: INSURERS },
  ),
  presetOf(
    'medical',
    SpecialtyMedicalIcon,
    'a medical practice',
    'appointments, opening hours, insurance and what to bring to a visit',
    { services: ['Primary care', 'Preventive care', 'Annual physicals'], insurance: [...INSURERS, 'Medicare'] },
  ),
  presetOf(
    'chiro',
    SpecialtyChiroIcon,
    'a chiropractic and physical therapy practice',
    'appointments, referrals, insurance and how a first visit goes',
    { services: ['Chiropractic adjustments', 'Physical therapy', 'Pain management'], insurance: INSURERS },
  ),
  presetOf(
    'medspa',
    SpecialtySpaIcon,
    'a dermatology practice and med spa',
    'treatments, prices, consultations and how to prepare',
    { services: ['Dermatology', 'Facials', 'Laser treatments'], insurance: ['Self-pay'] },
  ),
  presetOf(
    'home_care',
    HomeIcon,
    'a home care agency',
    'the care that is offered, the area that is served, and how care begins',
    { services: [], insurance: ['Medicaid', 'Self-pay'] },
  ),
  presetOf('custom', BuildingIcon, 'a healthcare practice', 'appointments, opening hours and insurance', {
    services: [],
    insurance: [],
  }),
]

/**
 * Taken from the array, so it follows whatever `presetOf` returns.
 */
export type PracticePreset = (typeof PRACTICE_PRESETS)[number]

/**
 * The values are two-letter language codes except `auto`, which code that expects a real language
 * has to treat apart.
 */
export const AI_LANGUAGES = [
  { value: 'en', label: 'English' },
  { value: 'es', label: 'Spanish' },
  { value: 'fr', label: 'French' },
  { value: 'pt', label: 'Portuguese' },
  { value: 'zh', label: 'Chinese' },
  { value: 'ko', label: 'Korean' },
  { value: 'de', label: 'German' },
  { value: 'ar', label: 'Arabic' },
  { value: 'auto', label: 'Auto-detect' },
]

/** For a line that has no record, and for whatever its record lacks. */
export const DEFAULT_ASSISTANT = {
  enabled: false,
  system_prompt: '',
  greeting: '',
  voice: 'eve',
  knowledge_base: { practice_name: '', hours: '', services: [], insurance_accepted: [], therapist_bios: [] },
  crisis_keywords: ['suicide', 'kill myself', 'end my life', 'want to die', 'self-harm', 'hurt myself'],
  max_call_duration_s: 300,
  // A caller whom it can't help must be able to leave a number.
  callbacks_enabled: true,
} satisfies AiAssistantConfig
