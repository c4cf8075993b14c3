/*
 * Holds the templates, pictures and automatic e-mails of each practice. The first access fills a
 * practice's record with starter templates and built-in automations, and later ones get that same
 * object, so callers change it in place. Pictures are kept under a hash of their bytes, which lets
 * a repeated upload find the earlier row. Small helpers build the rich text of the starters.
 */
import { createHash } from 'node:crypto'

import type { BlockField, EmailBlockSpec } from '#shared/email/email.ts'
import type { BuiltinAutomation } from '#shared/email/emailAutomations.ts'
import type { EmailTemplate, SecureContent } from '#shared/email/emailTemplates.ts'
import { timestamp, type World } from '#standin/world.ts'

/**
 * The number in bytes is the size of the picture itself. The base64 text is about a third longer:
 * 300 bytes make 400 characters.
 */
interface ImageRow {
  id: string
  type: string
  bytes: number
  created_at: string
  base64: string
}

export interface EmailContent {
  templates: EmailTemplate[]
  /** Newest first. */
  images: ImageRow[]
  builtins: BuiltinAutomation[]
}

/**
 * The literal type of t tells the kinds of run apart; without as const it would widen to string
 * and no longer fit them.
 */
const text = (value: string) => ({ t: 'text' as const, value })
/**
 * The fallback is shown when the client has no value for the field, so the greeting below reads
 * "Hi there," for a client without a first name.
 */
const field = (name: BlockField, fallback = '') => ({ t: 'field' as const, name, fallback })

/**
 * Adds the heading and the greeting itself, so callers pass only the blocks that come after them.
 */
function letter(heading: string, ...paragraphs: EmailBlockSpec['blocks']): EmailBlockSpec {
  return {
    v: 1,
    style: { font: 'sans', logo: true },
    blocks: [
      { type: 'heading', level: 1, text: [text(heading)] },
      { type: 'text', text: [text('Hi '), field('first_name', 'there'), text(',')] },
      ...paragraphs,
    ],
  }
}

/**
 * The link holds a field's name and no URL, so its address is worked out only when the e-mail is
 * rendered.
 */
const button = (label: string, name: 'booking_link' | 'forms_link') => ({
  type: 'button' as const,
  label: [text(label)],
  href: { kind: 'field' as const, name },
})

/** What every practice gets once it has an address. */
function starters(world: World): EmailTemplate[] {
  // The defaults describe an untouched regular template, and more comes last so that a starter can
  // override them. Starter ids are fixed words and so the same in each practice, while templates
  // that a practice adds get random ids.
  const made = (id: string, name: string, more: Partial<EmailTemplate>): EmailTemplate => ({
    id,
    name,
    sends_as: 'regular',
    secure_only: false,
    subject: null,
    spec: null,
    secure: null,
    origin: `starter:${id}`,
    used_in: [],
    edited: false,
    version: 1,
    archived: false,
    updated_at: timestamp(world),
    ...more,
  })
  // Secure content is a page title and one list of runs without blocks, so letter can't be used
  // for it.
  const superbill: SecureContent = {
    page_title: 'Your superbill',
    body: [text('Hi '), field('first_name', 'there'), text(', your superbill for your insurance is attached.')],
  }
  return [
    made('directions', 'Directions and parking', {
      subject: 'How to find us',
      spec: letter(
        'How to find us',
        { type: 'text', text: [text('Our office is at '), field('practice_address', 'our usual address'), text('.')] },
        { type: 'text', text: [text('Parking is free behind the building. Enter by the green door.')] },
      ),
    }),
    made('forms_reminder', 'Forms reminder', {
      subject: 'Your forms before the first visit',
      used_in: ['forms_reminder'],
      spec: letter(
        'Before your first visit',
        { type: 'text', text: [text('Please finish your forms before you come in. They take about ten minutes.')] },
        button('Open your forms', 'forms_link'),
      ),
    }),
    made('after_session', 'After your session', {
      subject: 'Thank you for coming in',
      spec: letter(
        'Thank you for coming in',
        { type: 'text', text: [text('Book your next visit whenever it suits you.')] },
        button('Book a time', 'booking_link'),
      ),
    }),
    made('superbill', 'Superbill', { sends_as: 'secure', secure_only: true, secure: superbill }),
  ]
}

/**
 * Builds new objects on each call, because the automations route writes into settings, channels
 * and timing. A shared constant would carry one practice's change over to the others.
 */
function builtins(): BuiltinAutomation[] {
  // Values in more replace the defaults whole and aren't merged, so an entry that sets channels
  // has to give both email and sms.
  const made = (key: BuiltinAutomation['key'], more: Partial<BuiltinAutomation>): BuiltinAutomation => ({
    key,
    on: true,
    channels: { email: true, sms: false },
    timing: { kind: 'fixed' },
    stops_when: [],
    sent_this_week: 0,
    didnt_arrive_this_week: 0,
    counts_capped: false,
    // Only asked for once the practice has an address.
    needs_email_setup: false,
    recent_sends: [],
    settings: {},
    template: null,
    ...more,
  })
  return [
    made('client_journey', { timing: { kind: 'journey' }, stops_when: ['booked', 'marked_done', 'spam'] }),
    made('welcome_packet', {
      on: false,
      timing: { kind: 'after_booking' },
      stops_when: ['completed', 'revoked', 'expired', 'visit_canceled'],
    }),
    made('appointment_emails', {
      channels: { email: true, sms: true },
      timing: { kind: 'before_visit', hours_before: [48, 2], confirmations: true },
      stops_when: ['visit_canceled', 'visit_moved', 'stop_automatic_emails'],
      settings: {
        sms_text: '{practice}: see you {date} at {time}. Call us to change it. Reply STOP to opt out.',
        email_subject: 'Your appointment at {practice}',
        email_body: 'Hi {first_name}, you see {clinician} on {date} at {time}.',
      },
    }),
    made('forms_reminder', {
      timing: { kind: 'after_send', first_after_hours: 24, then_daily_at: '09:00' },
      stops_when: ['all_submitted', 'revoked', 'deadline_passed', 'visit_soon', 'stop_automatic_emails'],
    }),
  ]
}

/**
 * The starters are made only while the practice has no record yet. A caller may replace a
 * property, as deleting a picture does with images, but has to do it on this object, since a
 * change to a copy would be lost.
 */
export const emailContentOf = (world: World, practiceId: string): EmailContent =>
  (world.feature<Record<string, EmailContent>>('emailContent', () => ({}))[practiceId] ??= {
    templates: starters(world),
    images: [],
    builtins: builtins(),
  })

export function addEmailImage(world: World, practiceId: string, type: string, bytes: Buffer): ImageRow {
  const { images } = emailContentOf(world, practiceId)
  // Depends on the content alone, so equal bytes get the same id whatever type they were uploaded
  // with.
  const id = createHash('sha256').update(bytes).digest('hex')
  const known = images.find((image) => image.id === id)
  // The earlier row comes back as it is: it keeps its type and created_at and doesn't move to the
  // front.
  if (known) return known
  const image = { id, type, bytes: bytes.length, created_at: timestamp(world), base64: bytes.toString('base64') }
  // Adding at the front keeps the order that EmailContent states.
  images.unshift(image)
  return image
}
