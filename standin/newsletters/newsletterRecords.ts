/*
 * Holds each practice's newsletters, saved templates and imported designs, and supplies the
 * ready-made designs that a newsletter can start from. newslettersOf is the way in: it returns the
 * live record of one practice, so what callers change on it is kept. The small builders in the
 * second half put together the wording of the designs from shared parts.
 */
import { randomUUID } from 'node:crypto'

import type { EmailBlock, EmailBlockSpec } from '#shared/email/email.ts'
import type { ImportField } from '#shared/newsletters/designImports.ts'
import { EXCLUSION_OPENING } from '#shared/newsletters/exclusionLine.ts'
import type { NewsletterStatus, NewsletterTemplate, NoteId, WordSet } from '#shared/newsletters/newsletters.ts'
import { timestamp, type World } from '#standin/world.ts'

/**
 * Block content carries its whole spec, and a null spec means that nothing has been written yet.
 * Imported content points to an ImportRow by template_id and holds no HTML itself.
 */
export type Content =
  | { type: 'blocks'; spec: EmailBlockSpec | null }
  | { type: 'imported'; template_id: string; values: Record<string, string> }

export interface NewsletterRow {
  id: string
  name: string
  subject: string
  status: NewsletterStatus
  held_reason: string | null
  /**
   * Starts at 1 and rises with each change made through the routes, so that a stale edit can be
   * told apart.
   */
  version: number
  content: Content
  origin: string
  list_ids: string[]
  send_at: string | null
  sent_at: string | null
  updated_at: string
  results: Record<string, number>
}

/**
 * fields is read from html at import, so a change to an image has to update both.
 */
export interface ImportRow {
  id: string
  name: string
  html: string
  fields: ImportField[]
  version: number
}

export interface PracticeNewsletters {
  newsletters: NewsletterRow[]
  templates: NewsletterTemplate[]
  imports: ImportRow[]
  notesSeen: NoteId[]
}

/**
 * The first call for a practice stores an empty record and returns that same object. With ?? in
 * place of ??= the first additions would be lost.
 */
export const newslettersOf = (world: World, practiceId: string): PracticeNewsletters =>
  (world.feature<Record<string, PracticeNewsletters>>('newsletters', () => ({}))[practiceId] ??= {
    newsletters: [],
    templates: [],
    imports: [],
    notesSeen: [],
  })

/**
 * The given fields win over the defaults, so a caller can also add a newsletter that is already
 * scheduled or sent.
 */
export function addNewsletter(
  world: World,
  practiceId: string,
  fields: Partial<NewsletterRow> & { name: string },
): NewsletterRow {
  const row: NewsletterRow = {
    id: `nl-${randomUUID()}`,
    subject: '',
    status: 'draft',
    held_reason: null,
    version: 1,
    content: { type: 'blocks', spec: null },
    origin: 'blank',
    list_ids: [],
    send_at: null,
    sent_at: null,
    updated_at: timestamp(world),
    results: {},
    ...fields,
  }
  // Added at the front, so the newest newsletter is listed first.
  newslettersOf(world, practiceId).newsletters.unshift(row)
  return row
}

const text = (value: string): EmailBlock => ({ type: 'text', text: [{ t: 'text', value }] })
/**
 * Puts a heading and a greeting ahead of the given blocks, so one block passed in makes three. The
 * fallback lets the greeting read "Hi there," when no first name is known.
 */
const letter = (heading: string, ...blocks: EmailBlock[]): EmailBlockSpec => ({
  v: 1,
  style: { font: 'sans', logo: true },
  blocks: [
    { type: 'heading', level: 1, text: [{ t: 'text', value: heading }] },
    {
      type: 'text',
      text: [
        { t: 'text', value: 'Hi ' },
        { t: 'field', name: 'first_name', fallback: 'there' },
        { t: 'text', value: ',' },
      ],
    },
    ...blocks,
  ],
})
/**
 * One object shared by several designs, so it must not be changed in place. It names a field, not
 * an address, because the link differs by practice.
 */
const bookButton: EmailBlock = {
  type: 'button',
  label: [{ t: 'text', value: 'Book a time' }],
  href: { kind: 'field', name: 'booking_link' },
}

interface Design {
  design_id: string
  name: string
  offer?: boolean
  /**
   * The Record type demands wording for each word set, so a design that is found has a spec for
   * any set chosen.
   */
  words: Record<WordSet, EmailBlockSpec>
}

/**
 * These specs are handed out without copying: a newsletter begun from a design points to the same
 * object, so an edit must replace the content and not alter it. The design marked offer carries
 * the EXCLUSION_OPENING line in all three wordings, and new wording for it should keep that line.
 */
export const DESIGNS: readonly Design[] = [
  {
    design_id: 'monthly-news',
    name: 'Monthly news',
    words: {
      therapy: letter(
        'What’s new this month',
        text('Our evening group for new parents starts on the first Monday. There are six places.'),
        text('A small thing to try this week: write down one good moment each day, however short.'),
        bookButton,
      ),
      home_care: letter(
        'What’s new this month',
        text('Our caregivers now cover weekends too. Call the office to change your visit times.'),
        text('A small thing to try this week: keep a list of medicines on the fridge for every visitor.'),
      ),
      general: letter('What’s new this month', text('Here is what has changed at our practice.'), bookButton),
    },
  },
  {
    design_id: 'spring-offer',
    name: 'Seasonal offer',
    offer: true,
    words: {
      therapy: letter(
        'A first session at half price',
        text('New clients who book in May pay half for their first session.'),
        bookButton,
        text(`${EXCLUSION_OPENING} Federal rules don’t allow it.`),
      ),
      home_care: letter(
        'A free first visit',
        text('Families who start in May get the first visit free.'),
        text(`${EXCLUSION_OPENING} Federal rules don’t allow it.`),
      ),
      general: letter(
        'An offer for May',
        text('Book in May and save on your first visit.'),
        text(`${EXCLUSION_OPENING} Federal rules don’t allow it.`),
      ),
    },
  },
  {
    design_id: 'office-closed',
    name: 'We’re closed',
    words: {
      therapy: letter('We’re closed next week', text('In a crisis, call or text 988 at any time.')),
      home_care: letter('The office is closed next week', text('Visits go on as planned.')),
      general: letter('We’re closed next week', text('We answer your messages when we’re back.')),
    },
  },
]
