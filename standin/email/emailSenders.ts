/*
 * Lets a practice add, change and remove the addresses it sends from, and decide whether its team
 * may send regular e-mails. The senders are part of the practice's e-mail record, while signatures
 * and readers are kept in separate address records under the sender's id. Handlers for one sender
 * are wrapped, so the sender is found, and for some the caller's right to it checked, before the
 * change runs.
 */
import { randomUUID } from 'node:crypto'

import { recordOf, textOf, textOrNull } from '#shared/values/read.ts'
import { keyOf } from '#standin/keyRecords.ts'
import { isAdmin } from '#standin/lines.ts'
import { ok, refuse, type Answer, type Request, type Routes } from '#standin/router.ts'
import type { Caller, World } from '#standin/world.ts'

import { addressRecords, addressScope, dropReaders, readersOf, staffOf, withoutReader } from './addressKeyRecords.ts'
import { isConnected } from './emailDomains.ts'
import { withEmail, withEmailFresh, type PracticeEmail, type SenderRow } from './emailRecords.ts'
import { settingsOf } from './emailSetup.ts'

/** The practice's sending addresses, and whether its team may send regular e-mails. */
export function emailSenderRoutes(world: World): Routes {
  // Joins the stored row with what is kept elsewhere about it. The signature is the caller's own,
  // so two people can get different answers for one address.
  const shown = (sender: SenderRow, { practiceId, person }: Caller) => ({
    ...sender,
    sender_id: sender.id,
    display_name_state: 'approved',
    my_signature: addressRecords(world).signatures[`${sender.id} ${person.sub}`] ?? null,
    readers: readersOf(world, practiceId, sender),
    rotation_required: keyOf(world, addressScope(sender))?.rotationRequired ?? false,
    no_reader: withoutReader(world, practiceId, sender),
  })

  type Change = (sender: SenderRow, request: Request, caller: Caller, email: PracticeEmail) => Answer
  // Looks only among the practice's own senders and passes on the stored row itself, so a change
  // can write to it directly.
  const ofSender = (change: Change) => (request: Request, email: PracticeEmail, caller: Caller) => {
    const sender = email.senders.find(({ id }) => id === request.params.id)
    return sender ? change(sender, request, caller, email) : refuse(404, 'SENDER_NOT_FOUND')
  }

  // Administrators may manage each sender, other people only one they own. A practice address
  // added below has a null owner, so only an administrator gets through for it.
  const managing = (change: Change) =>
    withEmail(
      world,
      ofSender((sender, request, caller, email) =>
        isAdmin(world, caller) || sender.owner_sub === caller.person.sub
          ? change(sender, request, caller, email)
          : refuse(403, 'EMAIL_FORBIDDEN'),
      ),
    )

  return {
    'GET /email/senders': withEmail(world, (_request, { senders }, caller) =>
      ok({ senders: senders.map((sender) => shown(sender, caller)) }),
    ),
    'POST /email/senders': withEmailFresh(world, ({ body }, email, caller) => {
      const given = recordOf(body)
      const [local_part, display_name] = [textOf(given.local_part), textOf(given.display_name)]
      const domain = email.domains.find(({ id }) => id === given.domain_id)
      const owner_sub = textOrNull(given.owner_sub)
      const kind = given.kind === 'personal' ? 'personal' : 'practice'
      // The connection is worked out from the records at this moment, so a domain that has lost a
      // required one takes no new address, even if it was in use before.
      if (!domain || !isConnected(domain)) return refuse(409, 'DOMAIN_NOT_READY', {}, 'Connect the domain first.')
      // Only a personal address needs an owner from the practice's staff. For a practice address
      // an owner in the body is ignored and stored as null.
      if (kind === 'personal' && !staffOf(world, caller.practiceId).includes(owner_sub ?? ''))
        return refuse(422, 'OWNER_NOT_MEMBER', {}, 'Choose an active member of your team.')
      // The pair of domain and local part has to be unique, so "info" on one domain doesn't rule
      // out "info" on another.
      if (email.senders.some((one) => one.domain_id === domain.id && one.local_part === local_part))
        return refuse(409, 'LOCAL_PART_TAKEN', {}, 'That address exists already.')
      const sender: SenderRow = {
        id: `sender-${randomUUID()}`,
        kind,
        local_part,
        domain_id: domain.id,
        domain: domain.name,
        display_name,
        owner_sub: kind === 'personal' ? owner_sub : null,
      }
      // The order matters: sendMail takes the last practice sender that has a domain, so a
      // practice address added here becomes the from address of the mails that follow.
      email.senders.push(sender)
      return { status: 201, body: { sender: shown(sender, caller) } }
    }),
    'PATCH /email/senders/:id': withEmailFresh(
      world,
      ofSender((sender, { body }) => {
        sender.display_name = textOf(recordOf(body).display_name)
        return ok()
      }),
    ),
    'PUT /email/senders/:id/signature': withEmail(
      world,
      ofSender((sender, { body }, { person }) => {
        // The key has to be built just as in shown, which reads the signature back. It holds the
        // person as well, so one person's signature doesn't replace another's on a shared address.
        addressRecords(world).signatures[`${sender.id} ${person.sub}`] = textOrNull(recordOf(body).signature)
        return ok()
      }),
    ),
    'DELETE /email/senders/:id': managing((sender, _request, _caller, email) => {
      // Applies to administrators too, so only personal addresses can be deleted.
      if (sender.kind === 'practice') return refuse(409, 'PRACTICE_ADDRESS', {}, 'The practice address stays.')
      email.senders = email.senders.filter((one) => one !== sender)
      return ok()
    }),
    'DELETE /email/senders/:id/readers/:sub': managing((sender, { params: { sub = '' } }, { practiceId }) => {
      const { lists, readers } = addressRecords(world)
      // A person who isn't a reader leaves this list unchanged, but the steps below still run and
      // the answer is still ok.
      readers[sender.id] = (readers[sender.id] ?? []).filter((one) => one !== sub)
      // The owner didn't sign this, so the others get no new key before the owner confirms who is left.
      lists[sender.id] = null
      dropReaders(world, practiceId, sender, [sub])
      return ok()
    }),
    'PUT /email/settings': withEmailFresh(world, ({ body }, email, { practiceId }) => {
      const practice = world.records.practices.find(({ id }) => id === practiceId)
      // Only a real true allows it; leaving the value out or sending the text "true" turns it off.
      email.teamMaySend = recordOf(body).team_regular_allowed === true
      // Built after the change, so the answer already shows the new setting.
      return ok({ settings: settingsOf(email, practice?.displayName ?? '') })
    }),
  }
}
