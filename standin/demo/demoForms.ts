/*
 * Holds the demo practice's form definitions and turns one into a hosted form when it is first
 * asked for. `demoForm` looks for a published copy by practice and slug, and only builds and adds
 * one if there is none. The definitions share element constants, so each published form gets its
 * own deep copy of them.
 */
import { buildEmptyForm } from '#shared/formspec/formDefaults.ts'
import type { FormElement } from '#shared/formspec/formSpec.ts'
import { addForm, hostedForms, type HostedForm } from '#standin/forms/formRecords.ts'
import { FIRST_SETTINGS } from '#standin/schedule/records.ts'
import type { World } from '#standin/world.ts'

import { DEMO } from './demoPractice.ts'

/**
 * Derives each stored value from its label: "Low mood" becomes `low_mood`. A run of characters
 * other than letters, digits and underscores turns into a single underscore, so two labels that
 * differ only in case or punctuation would get the same value.
 */
const choices = (...labels: string[]) =>
  labels.map((label) => ({ value: label.toLowerCase().replace(/\W+/g, '_'), label }))

const NAME: FormElement = { id: 'name', type: 'name', label: 'Your name', required: true }
const SIGNATURE: FormElement = {
  id: 'signature',
  type: 'signature',
  label: 'Signature',
  signature_config: { mode: 'both' },
}
/**
 * Kept as a list so that forms can spread it. The visit request also puts these ids into a
 * section's `children`, while the elements themselves stay in the flat list beside it, so the ids
 * there follow any change made here.
 */
const REACH: FormElement[] = [
  { id: 'email', type: 'email', label: 'Email', required: true },
  { id: 'phone', type: 'phone', label: 'Mobile number' },
]

/**
 * The keys serve as slugs and as spec ids. `satisfies` checks every entry but keeps the exact
 * keys, from which the slug type below is taken. Where scheduling settings start from
 * `FIRST_SETTINGS`, the lines after the spread override it. The insurer question depends on the
 * `insured` toggle by its id, so renaming one means changing the other.
 */
const FORMS = {
  'contact-us': {
    name: 'Contact us',
    public_description: 'Tell us a little about what you are looking for. We answer within one business day.',
    elements: [NAME, ...REACH, { id: 'message', type: 'textarea', label: 'How can we help?', required: true }],
  },
  'new-client-intake': {
    name: 'New client intake',
    public_description: 'This takes about five minutes and helps us prepare for your first visit.',
    elements: [
      NAME,
      { id: 'born', type: 'date', label: 'Date of birth' },
      ...REACH,
      {
        id: 'concerns',
        type: 'checkbox_group',
        label: 'What would you like help with?',
        options: choices('Anxiety', 'Low mood', 'Relationships', 'Grief', 'Work stress'),
        allow_other: true,
      },
      { id: 'story', type: 'textarea', label: 'What brings you in now?' },
      {
        id: 'visits',
        type: 'radio',
        label: 'How would you like to meet?',
        options: choices('In person', 'By video', 'Either'),
      },
      { id: 'emergency', type: 'text', label: 'Emergency contact' },
      { id: 'card', type: 'file', label: 'Insurance card', accept: ['image/*', 'application/pdf'], max_files: 2 },
      SIGNATURE,
    ],
  },
  'request-a-visit': {
    name: 'Request a visit',
    public_description: 'Pick a time for a first conversation.',
    elements: [
      NAME,
      { id: 'reach', type: 'section', layout_mode: 'row', children: REACH.map(({ id }) => id) },
      ...REACH,
      { id: 'insured', type: 'toggle', label: 'I plan to use insurance' },
      {
        id: 'insurer',
        type: 'text',
        label: 'Insurance company',
        visibility: { when: { field: 'insured', op: 'equals', value: true } },
      },
      {
        id: 'visit',
        type: 'scheduling',
        label: 'Select a time',
        required: true,
        scheduling_config: {
          ...FIRST_SETTINGS,
          calendar_line_id: DEMO.frontDesk,
          modality_options: ['in_person', 'virtual'],
          video_link: 'https://video.example.com/willow',
          waitlist_enabled: true,
        },
      },
    ],
  },
  'free-consultation': {
    name: 'Free consultation',
    public_description: 'Half an hour to see whether we are a good fit.',
    elements: [
      NAME,
      ...REACH,
      {
        id: 'visit',
        type: 'scheduling',
        label: 'Select a time',
        required: true,
        scheduling_config: { ...FIRST_SETTINGS, slot_duration_minutes: 30, waitlist_enabled: true },
      },
    ],
  },
  'consent-to-treatment': {
    name: 'Consent to treatment',
    public_description: null,
    elements: [
      {
        id: 'terms',
        type: 'paragraph',
        text: 'What you share stays between you and your therapist, except where the law requires us to act to keep someone safe. You may end therapy at any time.',
      },
      NAME,
      { id: 'agreed', type: 'consent', label: 'I have read this and agree to treatment', required: true },
      SIGNATURE,
    ],
  },
  'telehealth-agreement': {
    name: 'Telehealth agreement',
    public_description: null,
    elements: [
      NAME,
      { id: 'place', type: 'text', label: 'Where will you usually join from?', required: true },
      { id: 'private', type: 'checkbox', label: 'I can talk privately there' },
      SIGNATURE,
    ],
  },
} satisfies Record<string, Pick<HostedForm, 'name' | 'public_description'> & { elements: FormElement[] }>

/**
 * Follows the keys above, so a caller that names an unknown form fails type checking.
 */
export type DemoFormSlug = keyof typeof FORMS

/** One of the demo practice's forms, published on first use. */
export function demoForm(world: World, form_slug: DemoFormSlug): HostedForm {
  // Both conditions matter, as another practice may host a form with the same slug. Asking twice
  // gives the record found here instead of a second form.
  const known = hostedForms(world).find((one) => one.practiceId === DEMO.practiceId && one.form_slug === form_slug)
  if (known) return known
  // The elements belong in the spec, while the name and public description go on the record.
  const { elements, ...form } = FORMS[form_slug]
  // Starts from the empty form's spec, so settings not named here keep their defaults. The
  // elements are cloned because the constants above appear in several forms: without the copy, a
  // change to one published form would show up in the others and in later ones.
  const form_spec = {
    ...buildEmptyForm('secure_intake').spec,
    id: form_slug,
    name: form.name,
    elements: structuredClone(elements),
  }
  return addForm(world, DEMO.practiceId, {
    ...form,
    form_slug,
    form_spec,
    new_client_inquiry: form_slug === 'contact-us',
  })
}
