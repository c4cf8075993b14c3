/*
 * Holds short scripted talks and turns them into team chat messages with ids, senders and ages.
 * Each script lists its lines from oldest to newest, and messagesOf spaces them evenly between two
 * ages. teamMessages then joins the four talks and gives each message either a channel or a
 * recipient.
 */
import { DEMO_USER } from '#shared/account/session.ts'
import { DAY_MS, HOUR_MS } from '#shared/time/day.ts'

/**
 * The entry "you" carries the signed-in demo user's id, so its messages belong to that user.
 */
const PEOPLE = {
  nadia: { id: 'user_demo_nadia', name: 'Nadia Brandt', role: 'admin' },
  jonas: { id: 'user_demo_jonas', name: 'Jonas Okafor', role: 'member' },
  priya: { id: 'user_demo_priya', name: 'Priya Lindqvist', role: 'member' },
  you: { id: DEMO_USER, name: 'You', role: 'owner' },
}

export const CHANNEL_MAKER = PEOPLE.nadia.id
/**
 * Jonas is left out, so he must not speak in the managers' talk, which goes to this private
 * channel.
 */
export const PRIVATE_MEMBERS = [PEOPLE.nadia.id, PEOPLE.you.id, PEOPLE.priya.id]

/**
 * The speaker is a key of PEOPLE, so a misspelt name fails the type check.
 */
type Said = [who: keyof typeof PEOPLE, body: string]

const general: Said[] = [
  ['nadia', 'Good morning! The front door code changes on Friday.'],
  ['jonas', 'Thanks. Will the new one be in the handbook?'],
  ['nadia', 'Yes, by tonight.'],
  ['priya', 'The printer by room 2 is out of toner.'],
  ['you', 'I’ll order some.'],
  ['priya', 'You’re the best.'],
  ['jonas', 'Can anyone cover the phones from 12 to 1?'],
  ['you', 'I can take the first half hour.'],
  ['priya', 'And I the second.'],
  ['jonas', 'Perfect, thank you both.'],
  ['nadia', 'Reminder: team meeting tomorrow at 9.'],
  ['you', 'I’ll bring the coffee.'],
  ['jonas', 'Then I’ll be on time.'],
]
const billing: Said[] = [
  ['jonas', 'The March statements went out today.'],
  ['nadia', 'All of them?'],
  ['jonas', 'All but two, where the address was missing.'],
  ['you', 'I can ask for those on the phone.'],
  ['jonas', 'That would help, thanks.'],
]
const managers: Said[] = [
  ['nadia', 'Two people applied for the front desk.'],
  ['priya', 'Shall we meet them next week?'],
  ['you', 'Wednesday afternoon works for me.'],
  ['nadia', 'Wednesday it is.'],
  ['priya', 'I’ll book the small room.'],
]
/**
 * Between Nadia and "you" alone: the recipient is worked out on that assumption, and a third
 * speaker's reply would be addressed wrongly.
 */
const direct: Said[] = [
  ['nadia', 'Do you have a minute for the holiday plan?'],
  ['you', 'Sure. Before lunch?'],
  ['nadia', 'Eleven thirty?'],
  ['you', 'See you then.'],
  ['nadia', 'Great, bring your dates.'],
]

/** Spreads the messages over the time from `from` to `to` before now. */
function messagesOf(prefix: string, said: Said[], from: number, to: number) {
  // The first line gets the age "from", the last the age "to". The 13 general lines run from 56
  // hours to 1 hour, so 12 gaps of 4 hours 35 minutes lie between them. A talk needs two lines or
  // more, as one would divide zero by zero. The index is part of the id, so inserting a line in
  // the middle shifts the ids after it.
  return said.map(([who, body], index) => ({
    id: `${prefix}_${index}`,
    sender: PEOPLE[who],
    body,
    age: from - ((from - to) * index) / (said.length - 1),
  }))
}

/**
 * The general channel's id is a parameter because it depends on the line found in the database. In
 * the direct talk the channel is null and the recipient is the other person. Comparing senders by
 * identity works there because messagesOf passes on the PEOPLE objects themselves.
 */
export const teamMessages = (generalChannel: string) => [
  ...messagesOf('tm_general', general, 2 * DAY_MS + 8 * HOUR_MS, HOUR_MS).map((one) => ({
    ...one,
    channel: generalChannel,
    recipient: null,
  })),
  ...messagesOf('tm_billing', billing, 2 * DAY_MS, DAY_MS).map((one) => ({
    ...one,
    channel: 'ch_billing_001',
    recipient: null,
  })),
  ...messagesOf('tm_private', managers, 30 * HOUR_MS, 20 * HOUR_MS).map((one) => ({
    ...one,
    channel: 'ch_private_001',
    recipient: null,
  })),
  ...messagesOf('tm_dm', direct, 6 * HOUR_MS, 2 * HOUR_MS).map((one) => ({
    ...one,
    channel: null,
    recipient: one.sender === PEOPLE.you ? PEOPLE.nadia.id : PEOPLE.you.id,
  })),
]
