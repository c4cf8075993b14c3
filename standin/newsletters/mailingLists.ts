/*
 * Keeps the practices' mailing lists and their members, from signing up through a form to
 * confirming, unsubscribing and export. takeSignups matches the answers of a sent form to its
 * subscribe questions and hands each to subscribe, which decides whether the person starts as
 * pending or subscribed; confirmSignup ends the pending state. The routes let admins manage the
 * lists of their own practice, and work out counts and new members afresh on each request. All of
 * it shares one array in the world.
 */
import { randomUUID } from 'node:crypto'

import {
  DEFAULT_CONFIRM_BODY,
  DEFAULT_CONFIRM_SUBJECT,
  DEFAULT_CONFIRMED_MESSAGE,
  type ListFields,
  type MailingListMember,
  type MemberStatus,
} from '#shared/email/mailingLists.ts'
import { subscribeIsEmail, subscribeKind, type SubscribeElement } from '#shared/formspec/subscribe.ts'
import { listOf, recordOf, textOf } from '#shared/values/read.ts'
import { adminsOnly } from '#standin/lines.ts'
import { ok, refuse, type Answer, type Request, type Routes } from '#standin/router.ts'
import { timestamp, type Caller, type World } from '#standin/world.ts'

/**
 * is_new and channel are left out because the members route derives them on each read; is_new even
 * differs by who asks.
 */
export interface ListMember extends Omit<MailingListMember, 'is_new' | 'channel' | 'status'> {
  status: MemberStatus
  /**
   * Stays on the record: the members route takes it out of its answer and the export has no column
   * for it.
   */
  textingConsent: boolean
}

interface MailingList extends ListFields {
  list_id: string
  practiceId: string
  /** In the order in which they joined. */
  members: ListMember[]
  /** By person, when they last opened the list. */
  seenAt: Record<string, string>
  created_at: string
  updated_at: string
}

/**
 * One array holds the lists of all practices, so a reader who means one practice must filter by
 * practiceId.
 */
export const mailingLists = (world: World) => world.feature<MailingList[]>('mailingLists', () => [])

export function addList(
  world: World,
  practiceId: string,
  fields: Partial<MailingList> & { name: string },
): MailingList {
  // The given fields come last and win over the defaults. A key that is present but undefined
  // would wipe out its default.
  const list: MailingList = {
    list_id: randomUUID(),
    practiceId,
    description: null,
    confirm_required: true,
    confirm_subject: DEFAULT_CONFIRM_SUBJECT,
    confirm_body: DEFAULT_CONFIRM_BODY,
    confirmed_message: DEFAULT_CONFIRMED_MESSAGE,
    notify: 'off',
    members: [],
    seenAt: {},
    created_at: timestamp(world),
    updated_at: timestamp(world),
    ...fields,
  }
  mailingLists(world).push(list)
  return list
}

interface Signup {
  first_name: string | null
  email?: string | null
  phone?: string | null
  textingConsent?: boolean
  form?: { form_id: string; name: string }
}

/** Someone signs up through a form. Who is on the list already stays as they are. */
export function subscribe(world: World, list: MailingList, { form, ...person }: Signup): void {
  const { email = null, phone = null } = person
  // An e-mail address, if there is one, decides who the person is; the phone number counts only
  // without it.
  const known = list.members.find((one) => (email ? one.email === email : one.phone === phone))
  // Someone pending or subscribed causes no change and no signal. Someone unsubscribed goes on and
  // joins anew.
  if (known && known.status !== 'unsubscribed') return
  // Only an e-mail signup can wait for a confirmation link, so a signup by phone is subscribed at
  // once even where confirm_required is set.
  const status = list.confirm_required && email ? 'pending' : 'subscribed'
  // The old record is dropped and a new one goes to the end, which keeps members in joining order
  // and gives the person a new member_id and joined_at.
  if (known) list.members.splice(list.members.indexOf(known), 1)
  list.members.push({
    member_id: randomUUID(),
    first_name: person.first_name,
    email,
    phone,
    textingConsent: person.textingConsent ?? !!phone,
    status,
    joined_at: timestamp(world),
    confirmed_at: null,
    unsubscribed_at: null,
    source_form_id: form?.form_id ?? null,
    source_form_name: form?.name ?? null,
  })
  // The signal names the list but not the person who signed up.
  world.signal(
    {
      type: 'envelope:new',
      content_type: 'mailing_list_signup',
      envelope_id: randomUUID(),
      list_id: list.list_id,
      notify: list.notify,
    },
    { practiceId: list.practiceId },
  )
}

/** The person clicks the link in the confirmation e-mail. */
export function confirmSignup(world: World, member: ListMember): void {
  // A second click, or one after unsubscribing, changes nothing.
  if (member.status === 'pending') Object.assign(member, { status: 'subscribed', confirmed_at: timestamp(world) })
}

/** What the subscribe questions of a sent form ask for. Their answers travel beside the sealed ones. */
export function takeSignups(
  world: World,
  form: { form_id: string; title: string; practiceId: string; form_spec: unknown },
  signups: unknown,
): void {
  // The cast checks nothing, which is why the type is tested below before an element is used.
  const elements = listOf(recordOf(form.form_spec).elements).map((element) => element as SubscribeElement)
  for (const signup of listOf(signups).map(recordOf)) {
    const element = elements.find(({ id, type }) => type === 'subscribe' && id === signup.element_id)
    // The list comes from the form's own question, not from the signup, and must belong to the
    // form's practice.
    const list = mailingLists(world).find(
      ({ list_id, practiceId }) => list_id === element?.list_id && practiceId === form.practiceId,
    )
    const address = textOf(signup.address)
    // A signup that can't be placed is skipped and the others still go through.
    if (!element || !list || !address) continue
    // The question decides what the address is, not how the address looks.
    const reached = subscribeIsEmail(element) ? { email: address } : { phone: address }
    subscribe(world, list, {
      first_name: textOf(signup.first_name) || null,
      ...reached,
      textingConsent: subscribeKind(element) === 'phone',
      form: { form_id: form.form_id, name: form.title },
    })
  }
}

/**
 * Matches whole words in either case: "Anxiety news" matches, "Clientele" does not. A match only
 * adds a warning; the list is saved all the same.
 */
const CARE_WORD = /\b(therapy|anxiety|depression|trauma|patients?|clients?|recovery|addiction)\b/i

/**
 * Takes the members, the reading times and the practice out of the answer and puts numbers in
 * their place. sub is the person asking, so new_count can differ between two admins.
 */
function shown({ members, seenAt, practiceId: _practiceId, ...list }: MailingList, sub: string) {
  const count = (status: MemberStatus) => members.filter((one) => one.status === status).length
  // Times are compared as strings, so timestamp must give a form that sorts by time.
  return {
    ...list,
    counts: { subscribed: count('subscribed'), pending: count('pending'), unsubscribed: count('unsubscribed') },
    new_count: members.filter(({ joined_at }) => (joined_at ?? '') > (seenAt[sub] ?? '')).length,
  }
}

/**
 * The quotes let a cell hold commas and line breaks, and a quote inside is doubled: a"b becomes
 * "a""b".
 */
const csvCell = (text: string | null) => `"${(text ?? '').replaceAll('"', '""')}"`

export function mailingListRoutes(world: World): Routes {
  const ofPractice = (practiceId: string) => mailingLists(world).filter((list) => list.practiceId === practiceId)
  // The search covers the caller's own practice only, so another practice's list gives the same
  // 404 as an unknown id.
  const ofList = (handler: (list: MailingList, request: Request, caller: Caller) => Answer) =>
    adminsOnly(world, (request, caller) => {
      const list = ofPractice(caller.practiceId).find(({ list_id }) => list_id === request.params.id)
      return list ? handler(list, request, caller) : refuse(404, 'LIST_NOT_FOUND')
    })
  // What the handler returns is ignored, so it can be a bare Object.assign or splice; the answer
  // is a plain ok.
  const ofMember = (handler: (list: MailingList, member: ListMember) => void) =>
    ofList((list, { params }) => {
      const member = list.members.find(({ member_id }) => member_id === params.member)
      if (!member) return refuse(404, 'MEMBER_NOT_FOUND')
      handler(list, member)
      return ok()
    })

  // A change to an existing list must leave that list out of others, or keeping its name would
  // count as taken. A request without a name passes the name check.
  function refusalOf({ name, confirm_subject }: Partial<ListFields>, others: readonly MailingList[]): Answer | null {
    if (others.some((one) => one.name.toLowerCase() === name?.toLowerCase())) return refuse(409, 'LIST_NAME_TAKEN')
    // "News from {practice}" passes and "{first_name}" is refused. The lookahead includes the
    // closing brace, so "{practice_name}" is refused too.
    const isFilled = /\{(?!practice\})\w+\}/.test(confirm_subject ?? '')
    return isFilled ? refuse(422, 'SUBJECT_PLACEHOLDER_NOT_ALLOWED') : null
  }
  // The warning looks at the fields just sent, so a change that leaves the name alone brings none.
  const saved = (list: MailingList, fields: Partial<ListFields>, sub: string) =>
    ok({
      list: shown(list, sub),
      warnings: CARE_WORD.test(fields.name ?? '') ? [{ code: 'LIST_NAME_CARE_WORD' }] : [],
    })

  return {
    'GET /mailing-lists': adminsOnly(world, (_request, { practiceId, person }) =>
      ok({ lists: ofPractice(practiceId).map((list) => shown(list, person.sub)) }),
    ),
    'POST /mailing-lists': adminsOnly(world, ({ body }, { practiceId, person }) => {
      const fields = recordOf(body) as Partial<ListFields> & { name: string }
      // Checked before addList, so a refused request leaves no list behind.
      const refusal = refusalOf(fields, ofPractice(practiceId))
      return refusal ?? saved(addList(world, practiceId, fields), fields, person.sub)
    }),
    'PATCH /mailing-lists/:id': ofList((list, { body }, { practiceId, person }) => {
      const fields = recordOf(body) as Partial<ListFields>
      const refusal = refusalOf(
        fields,
        ofPractice(practiceId).filter((one) => one !== list),
      )
      // Changes the stored list in place, and only when there is no refusal, because ?? skips its
      // right side otherwise.
      return refusal ?? saved(Object.assign(list, fields, { updated_at: timestamp(world) }), fields, person.sub)
    }),
    'DELETE /mailing-lists/:id': ofList((list, { body }) => {
      const typed = textOf(recordOf(body).confirm_name)
      // Members of any status count here, unsubscribed ones too. An empty list goes without a
      // typed name; otherwise the name must match exactly, case included.
      if (list.members.length > 0 && !typed) return refuse(409, 'LIST_HAS_MEMBERS')
      if (list.members.length > 0 && typed !== list.name) return refuse(409, 'CONFIRM_NAME_MISMATCH')
      // The list must be cut from the shared array, since ofPractice returns a filtered copy.
      const all = mailingLists(world)
      all.splice(all.indexOf(list), 1)
      return ok()
    }),
    'POST /mailing-lists/:id/seen': ofList((list, _request, { person }) => {
      // Resets what counts as new for this person alone.
      list.seenAt[person.sub] = timestamp(world)
      return ok()
    }),
    'GET /mailing-lists/:id/members': ofList(({ members, seenAt }, { query }, { person }) => {
      // Without a cursor, Number(null) gives 0 and the page starts at the top.
      const [status, words, from] = [query.get('status'), query.get('q')?.toLowerCase(), Number(query.get('cursor'))]
      // The newest members come first. toReversed works on a copy, so the stored joining order is
      // untouched.
      const found = members
        .filter((one) => !status || one.status === status)
        .filter(({ email, phone }) => !words || [email, phone].some((text) => text?.toLowerCase().includes(words)))
        .toReversed()
      const page = found.slice(from, from + 25).map(({ textingConsent: _consent, ...member }) => ({
        ...member,
        channel: member.email ? 'email' : 'phone',
        is_new: (member.joined_at ?? '') > (seenAt[person.sub] ?? ''),
      }))
      // With 60 found, the cursors are 25, then 50, then null. Exactly 25 found fit on one page
      // and give null at once.
      return ok({ members: page, next_cursor: found.length > from + 25 ? String(from + 25) : null })
    }),
    'POST /mailing-lists/:id/members/:member/unsubscribe': ofMember((_list, member) =>
      Object.assign(member, { status: 'unsubscribed', unsubscribed_at: timestamp(world) }),
    ),
    'DELETE /mailing-lists/:id/members/:member': ofMember(({ members }, member) =>
      members.splice(members.indexOf(member), 1),
    ),
    'GET /mailing-lists/:id/export': ofList((list) => {
      // Each member is exported whatever their status, and the cells must keep the order of the
      // header line below.
      const rows = list.members.map(({ first_name, email, phone, status, joined_at }) =>
        [first_name, email, phone, status, joined_at].map(csvCell).join(','),
      )
      // The empty last entry makes the file end with a line break.
      return {
        status: 200,
        body: ['first_name,email,phone,status,joined_at', ...rows, ''].join('\r\n'),
        headers: { 'Content-Type': 'text/csv', 'Content-Disposition': `attachment; filename="${list.name}.csv"` },
      }
    }),
  }
}
