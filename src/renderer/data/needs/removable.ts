import { createContext } from 'react'

import type { PersonRecord } from '#shared/clients/contacts.ts'

interface DaysOff {
  /** "YYYY-MM-DD" */
  days: readonly string[]
}

interface Kinds {
  colleague: { name: string; email: string | null }
  contact: { person: PersonRecord }
  /** The number of the person's former mobile is its id. */
  formerMobile: object
  /** Also one that is unpublished. With its name if it is deleted, by which its visits are found. */
  form: { deletedName?: string }
  /** The booking calendar of a form, whose id it has. */
  bookingStep: object
  line: object
  packet: object
  /** An address of the practice's forms, which stops working together with those below it. It is its own id. */
  formLink: object
  /** On which the practice is closed now. Joined by commas, the days are the id. */
  closedDays: DaysOff
  /** On a line's booking calendar. */
  timeOff: DaysOff & { lineId: string }
  /** On a booking page that has hours of its own. */
  pageTimeOff: DaysOff & { formName: string }
  /** An address from which the practice sends e-mails. */
  sender: { address: string }
}

/** What can be removed or changed although other things still refer to it as it was. */
export type Removable<Kind extends keyof Kinds = keyof Kinds> = {
  [One in Kind]: { kind: One; id: string } & Kinds[One]
}[Kind]

export type Leaver = Removable<'colleague'>

/** Who takes over what somebody else did. */
export interface Successor {
  user_id: string
  name: string
  email: string | null
}

/** Something that stops working, or reaches nobody any more, without it. */
export interface Need {
  /** A whole sentence. */
  text: string
  /** The page where it can be changed. */
  path?: string
  /** Clients who are still booked, and come in vain. They are listed first. */
  isVisit?: boolean
  /** Words that may be out of date. They are listed last. */
  isWording?: boolean
  /** Puts it right from where it is read. */
  fix?: { label: string; run: () => Promise<unknown> }
  /** For a colleague who leaves: puts somebody else in their place. Rejects with what the person should read. */
  handOver?: (successor: Successor) => Promise<unknown>
  /** Too grave to fall to somebody who didn't notice: the successor must be chosen. */
  mustChoose?: boolean
  /** Rejects like `handOver` if that person can't take it. Runs before anything is handed over. */
  canTake?: (successor: Successor) => Promise<unknown>
}

/** What of a feature needs a thing of that kind. Rejects when that can't be read, since nothing known isn't nothing. */
export type NeedsByKind = { readonly [Kind in keyof Kinds]?: (thing: Removable<Kind>) => Promise<Need[]> }

export type NeedSource = () => Promise<NeedsByKind>

export async function askSource<Kind extends keyof Kinds>(source: NeedSource, thing: Removable<Kind>): Promise<Need[]> {
  return (await source())[thing.kind]?.(thing) ?? []
}

/** One from each feature that refers to things of others; the shell collects them. */
export const NeedSourcesContext = createContext<readonly NeedSource[]>([])

/** Looks for a reference in several records, of which some may not be readable. */
export async function needsOfEach<Item>(
  items: readonly Item[],
  needsOf: (item: Item) => Promise<Need | false | null>,
): Promise<Need[]> {
  return (await Promise.all(items.map(needsOf))).filter((need): need is Need => !!need)
}
