/*
 * Holds the demo lines and text conversations as plain data, and builds the stored form of their
 * attachments. Conversations point at the line objects themselves, and the ages are milliseconds
 * before the moment of seeding, so the data looks recent whenever it is added. Real file contents
 * are not kept: attachmentsJson gives a PDF one built-in page and an image one built-in picture.
 */
import { DAY_MS, HOUR_MS } from '#shared/time/day.ts'

// Made-up people and numbers, so that a development run has something to show without a server.

export const DEMO_PRACTICE = 'practice_demo_001'

export interface DemoLine {
  /**
   * The seeded ids begin with "line_", which is how the team chat seed tells them from other
   * lines. A new demo line must keep that prefix.
   */
  id: string
  name: string
  /**
   * Written with a leading plus and the country code, as are the contacts' phones.
   */
  number: string
  ai: boolean
  timezone: string
  /**
   * Milliseconds before seeding at which the line was created.
   */
  age: number
}

export const FRONT_DESK: DemoLine = {
  id: 'line_front_desk',
  name: 'Willow Front Desk',
  number: '+15125550110',
  ai: true,
  timezone: 'America/Chicago',
  age: 30 * DAY_MS,
}
export const BILLING: DemoLine = {
  id: 'line_billing',
  name: 'Willow Billing',
  number: '+16175550120',
  ai: false,
  timezone: 'America/New_York',
  age: 20 * DAY_MS,
}
/**
 * Lines are stored from this list, so a line that a conversation uses must be in it, or that
 * conversation would refer to a row nobody adds.
 */
export const LINES = [FRONT_DESK, BILLING]

/**
 * All three fields go into the stored JSON as they are. The type also chooses the built-in
 * content, so a new one here has to be covered by attachmentsJson too.
 */
interface DemoFile {
  mime: 'image/png' | 'image/jpeg' | 'application/pdf'
  filename: string
  size: number
}

interface DemoText {
  id: string
  /** Outbound texts are the demo user's own. */
  status: 'new' | 'delivered' | 'sent'
  /**
   * May be empty when the text consists of files, as in msg_t2.
   */
  body: string
  /**
   * Milliseconds before seeding. Within a conversation the smallest age is the latest text and
   * sets the conversation's own time.
   */
  age: number
  /**
   * Left out when there are none; the message then stores null and a count of 0.
   */
  files?: DemoFile[]
}

interface DemoConversation {
  id: string
  line: DemoLine
  phone: string
  /**
   * Stated by hand, not counted from the texts. conv_rowan has 2 for the two texts after the last
   * reply, while conv_ines has 0 although both of its texts came in.
   */
  unread: number
  texts: DemoText[]
}

/**
 * The ids decide whether a row is added, so they must be unique across the whole list. Changing a
 * body or an age under an old id has no effect on a database that already holds it; a new id adds
 * a new row.
 */
export const CONVERSATIONS: DemoConversation[] = [
  {
    id: 'conv_rowan',
    line: FRONT_DESK,
    phone: '+15125550131',
    unread: 2,
    texts: [
      { id: 'msg_r1', status: 'delivered', body: 'See you Thursday at 2 pm. Reply here if that changes.', age: DAY_MS },
      { id: 'msg_r2', status: 'new', body: 'Could we do 3 pm instead? My shift runs long.', age: 2 * HOUR_MS },
      { id: 'msg_r3', status: 'new', body: 'Any time after 3 works, really.', age: HOUR_MS },
    ],
  },
  {
    id: 'conv_maya',
    line: FRONT_DESK,
    phone: '+15125550132',
    unread: 0,
    texts: [
      {
        id: 'msg_m1',
        status: 'new',
        body: 'Here is my new insurance card.',
        age: 6 * HOUR_MS,
        files: [{ mime: 'image/jpeg', filename: 'card-front.jpg', size: 184_320 }],
      },
      { id: 'msg_m2', status: 'delivered', body: 'Thank you, Maya. It’s on file now.', age: 5 * HOUR_MS },
    ],
  },
  {
    id: 'conv_theo',
    line: FRONT_DESK,
    phone: '+15125550133',
    unread: 1,
    texts: [
      { id: 'msg_t1', status: 'new', body: 'I filled in the intake form on paper, is that okay?', age: 27 * HOUR_MS },
      {
        id: 'msg_t2',
        status: 'new',
        body: '',
        age: 26 * HOUR_MS,
        files: [{ mime: 'application/pdf', filename: 'intake-form.pdf', size: 96_256 }],
      },
    ],
  },
  {
    id: 'conv_ines',
    line: FRONT_DESK,
    phone: '+15125550134',
    unread: 0,
    texts: [
      { id: 'msg_i1', status: 'new', body: 'Is there parking behind the building?', age: 50 * HOUR_MS },
      { id: 'msg_i2', status: 'new', body: 'Found it, thanks!', age: 2 * DAY_MS },
    ],
  },
  {
    id: 'conv_oscar',
    line: BILLING,
    phone: '+16175550135',
    unread: 0,
    texts: [
      { id: 'msg_o1', status: 'new', body: 'Can I pay March and April together?', age: 61 * HOUR_MS },
      { id: 'msg_o2', status: 'sent', body: 'Yes. We’ll send one link for both.', age: 60 * HOUR_MS },
    ],
  },
  {
    id: 'conv_lena',
    line: BILLING,
    phone: '+16175550136',
    unread: 3,
    texts: [
      { id: 'msg_l1', status: 'new', body: 'My statement shows a visit I moved.', age: 3 * DAY_MS + 2 * HOUR_MS },
      {
        id: 'msg_l2',
        status: 'new',
        body: 'These are the two pages.',
        age: 3 * DAY_MS + HOUR_MS,
        files: [
          { mime: 'image/png', filename: 'statement-1.png', size: 240_640 },
          { mime: 'image/png', filename: 'statement-2.png', size: 226_304 },
        ],
      },
      { id: 'msg_l3', status: 'new', body: 'Could someone take a look?', age: 3 * DAY_MS },
    ],
  },
]

/** One colour, 80 by 80. */
const PICTURE =
  'iVBORw0KGgoAAAANSUhEUgAAAFAAAABQAQMAAAC032DuAAAAA1BMVEWduKZBGDQUAAAAEUlEQVR42mNgGAWjYBTQCwAAA3AAAUczfBwAAAAASUVORK5CYII='

/** One empty page in US Letter. */
const PAGE =
  'JVBERi0xLjQKMSAwIG9iajw8L1R5cGUvQ2F0YWxvZy9QYWdlcyAyIDAgUj4+ZW5kb2JqCjIgMCBvYmo8PC9UeXBlL1BhZ2VzL0tpZHNbMyAwIFJdL0NvdW50IDE+PmVuZG9iagozIDAgb2JqPDwvVHlwZS9QYWdlL1BhcmVudCAyIDAgUi9NZWRpYUJveFswIDAgNjEyIDc5Ml0+PmVuZG9iagp4cmVmCjAgNAowMDAwMDAwMDAwIDY1NTM1IGYgCjAwMDAwMDAwMDkgMDAwMDAgbiAKMDAwMDAwMDA1MiAwMDAwMCBuIAowMDAwMDAwMTAxIDAwMDAwIG4gCnRyYWlsZXI8PC9TaXplIDQvUm9vdCAxIDAgUj4+CnN0YXJ0eHJlZgoxNjQKJSVFT0YK'

/** The list as a message keeps it; the sizes are only stated. */
export const attachmentsJson = (files: DemoFile[]): string =>
  JSON.stringify(
    files.map((file) => ({
      ...file,
      data_b64: file.mime === 'application/pdf' ? PAGE : PICTURE,
    })),
  )
