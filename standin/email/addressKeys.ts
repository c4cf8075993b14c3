/*
 * Answers the requests that manage each e-mail address's key: who may read, which devices still
 * lack the key, and how it is created, shared and replaced. Each sender route first finds the
 * address, then checks the caller as its decider or reader where it needs to. A signed reader list
 * names the readers; their devices then receive key versions sealed to them, and `storeSealed`
 * does this for both sharing and rotation. Removing a reader marks the key for rotation. Signals
 * tell the practice's computers when wrapping work or new sealed keys may be waiting.
 */
import { listOf, recordOf, textOf, textsIn } from '#shared/values/read.ts'
import { currentVersion, keyOf, keyRecords, link, storeCopy, copiesFor } from '#standin/keyRecords.ts'
import { nextVersion } from '#standin/keys.ts'
import { isAdmin } from '#standin/lines.ts'
import { ok, refuse, type Answer, type Handler, type Request, type Routes } from '#standin/router.ts'
import { readerListVerifies } from '#standin/signatures.ts'
import { signedIn, type Caller, type World } from '#standin/world.ts'

import {
  addressRecords,
  addressScope,
  devicesWithout,
  dropReaders,
  readersOf,
  staffOf,
  tellOfWraps,
  type ReaderList,
} from './addressKeyRecords.ts'
import { withEmail, type SenderRow } from './emailRecords.ts'

/**
 * One key version sealed for one device, in the field names of the requests.
 */
interface Wrap {
  device_id: string
  sub: string
  key_version: number
  sealed_b64: string
}

/** The keys of the practice's e-mail addresses: who reads each, and the private keys only wrapped or sealed. */
export function addressKeyRoutes(world: World): Routes {
  const records = () => addressRecords(world)

  // Finds the address among the practice's own senders, so an id from another practice gets the
  // same 404 as an unknown one.
  const ofSender = (answer: (sender: SenderRow, request: Request, caller: Caller) => Answer): Handler =>
    withEmail(world, (request, { senders }, caller) => {
      const sender = senders.find(({ id }) => id === request.params.id)
      return sender ? answer(sender, request, caller) : refuse(404, 'SENDER_NOT_FOUND')
    })

  // A practice address is decided by admins, a personal one by its owner alone; being an admin
  // does not help there.
  const decides = (sender: SenderRow, caller: Caller) =>
    sender.kind === 'practice' ? isAdmin(world, caller) : sender.owner_sub === caller.person.sub

  const reads = (sender: SenderRow, { practiceId, person }: Caller) =>
    readersOf(world, practiceId, sender).includes(person.sub)

  // Null for a device without an approval on record, which callers treat as not yet verified.
  const signedKeyOf = (deviceId: string) =>
    keyRecords(world).approvals[deviceId]?.record.device_signing_public_key_b64 ?? null

  /** Only to signed devices of the address's readers. */
  function storeSealed(sender: SenderRow, { practiceId }: Caller, wraps: readonly Wrap[]): Answer | null {
    const readers = readersOf(world, practiceId, sender)
    // All wraps are checked before the first is stored, so one bad entry refuses the whole batch
    // and leaves nothing half written.
    for (const { device_id, sub } of wraps) {
      const device = world.records.devices.find((one) => one.deviceId === device_id && one.sub === sub)
      if (!device || device.removed) return refuse(404, 'DEVICE_NOT_FOUND')
      if (!readers.includes(sub)) return refuse(403, 'NOT_A_READER')
      if (!signedKeyOf(device_id)) return refuse(422, 'TARGET_NOT_VERIFIED')
    }
    // Fetched anew for each request, because `dropReaders` puts a new array in its place and a
    // push to an older one would be lost.
    const { sealed } = records()
    for (const { device_id: deviceId, sub, key_version: version, sealed_b64 } of wraps) {
      const known = sealed.find(
        (one) => one.senderId === sender.id && one.deviceId === deviceId && one.version === version,
      )
      // The same version sent again for a device replaces the sealed key, so there is one entry
      // per address, device and version.
      if (known) known.sealed_b64 = sealed_b64
      else sealed.push({ senderId: sender.id, deviceId, version, sealed_b64 })
      // The link records which version the device holds, and `devicesWithout` compares it with the
      // current one. With several wraps for a device the last one sets it: versions 1 and then 2
      // leave it at 2.
      link(world, { deviceId, sub }, addressScope(sender)).version = version
    }
    return null
  }

  function storeList(sender: SenderRow, body: unknown, { practiceId, person }: Caller): Answer {
    const { lists, readers } = records()
    const given = recordOf(body)
    const [before, wanted] = [lists[sender.id] ?? null, textsIn(given.readers)]
    // The new list must be exactly one above the stored one, and the first must be 1. If two
    // people both edit version 3, the first stores 4 and the second, also sending 4, gets 409
    // instead of overwriting it.
    if (given.list_version !== (before?.list_version ?? 0) + 1) return refuse(409, 'READER_LIST_VERSION_MISMATCH')
    if (!wanted.every((sub) => staffOf(world, practiceId).includes(sub))) return refuse(422, 'READER_NOT_MEMBER')
    const list: ReaderList = {
      readers: wanted,
      list_version: given.list_version,
      issued_at: textOf(given.issued_at),
      signer_sub: person.sub,
      signer_device_id: textOf(given.signer_device_id),
      signature_b64: textOf(given.signed_list),
    }
    const { list_version, issued_at } = list
    // The signature covers the address and the practice as well as the readers, so a list signed
    // for one address does not verify for another.
    const fields = { sender_id: sender.id, practice_id: practiceId, readers: wanted, list_version, issued_at }
    const ownDevice = world.records.devices.some(
      (one) => one.deviceId === list.signer_device_id && one.sub === person.sub,
    )
    if (!ownDevice || !readerListVerifies(fields, list.signature_b64, signedKeyOf(list.signer_device_id)))
      return refuse(403, 'BAD_SIGNATURE')

    // Has to be read before the new list is stored, since `readersOf` takes a personal address's
    // readers from the record changed just below.
    const readBefore = readersOf(world, practiceId, sender)
    lists[sender.id] = list
    // The owner is left out because `readersOf` adds them by itself.
    if (sender.kind === 'personal') readers[sender.id] = wanted.filter((sub) => sub !== sender.owner_sub)
    // For a personal address read by A and B, a new list of A and C removes B and adds C. B's
    // copies go and the key is marked for rotation; with nobody removed, `dropReaders` returns at
    // once.
    const removed = readBefore.filter((sub) => !wanted.includes(sub))
    dropReaders(world, practiceId, sender, removed)
    tellOfWraps(world, practiceId)
    return ok({ added: wanted.filter((sub) => !readBefore.includes(sub)), removed })
  }

  return {
    'GET /email/address-keys': withEmail(world, (_request, { senders }, caller) =>
      ok({
        addresses: senders
          .filter((sender) => reads(sender, caller))
          .map((sender) => {
            const scope = addressScope(sender)
            const key = keyOf(world, scope)
            // An address without a key is still listed, but without its key fields and with
            // `rotation_required` false.
            const versions = key?.versions.map(({ key_version: version, public_key_b64 }) => ({
              version,
              public_key_b64,
            }))
            const copies = copiesFor(world, caller, scope)
            return {
              sender_id: sender.id,
              kind: sender.kind,
              owner_sub: sender.owner_sub,
              ...(key && { scope_key_id: scope.scope_id, ...currentVersion(key), versions }),
              rotation_required: key?.rotationRequired ?? false,
              wrapped_private_keys: copies.map(({ key_version: version, ...copy }) => ({ version, ...copy })),
            }
          }),
      }),
    ),
    'GET /email/address-key-updates/me': withEmail(world, (_request, { senders }, caller) => {
      // Sealed keys are chosen by the caller's own device, so a person's second computer does not
      // see those of the first. Reading them does not remove them.
      const mine = records().sealed.filter((one) => one.deviceId === caller.deviceId)
      const updates = senders
        .filter((sender) => reads(sender, caller) && mine.some((one) => one.senderId === sender.id))
        .map((sender) => ({
          scope_key_id: addressScope(sender).scope_id,
          sender_id: sender.id,
          sealed: mine
            .filter((one) => one.senderId === sender.id)
            .map(({ version, sealed_b64 }) => ({ version, sealed_b64 })),
        }))
      return ok({ updates })
    }),
    'GET /email/senders/:id/pending-wraps': ofSender((sender, _request, { practiceId }) => {
      const list = records().lists[sender.id] ?? null
      // Each device waits for the first thing it lacks: `waiting_signature` while no signed list
      // names its person, then `waiting_device` until it has a signing key on record, then `open`.
      const requests = devicesWithout(world, practiceId, sender).map(({ deviceId, sub, publicKey }) => ({
        target_sub: sub,
        target_device_id: deviceId,
        state: !list?.readers.includes(sub) ? 'waiting_signature' : signedKeyOf(deviceId) ? 'open' : 'waiting_device',
        handover: false,
        device_public_key_b64: publicKey,
      }))
      return ok({ reader_list: list, requests })
    }),
    'PUT /email/senders/:id/readers': ofSender((sender, { body }, caller) =>
      decides(sender, caller) ? storeList(sender, body, caller) : refuse(403, 'NOT_YOUR_ADDRESS'),
    ),
    'POST /email/senders/:id/key': ofSender((sender, { body }, caller) => {
      const scope = addressScope(sender)
      if (!decides(sender, caller)) return refuse(403, 'NOT_YOUR_ADDRESS')
      // This route only makes the first version; later ones come from the rotate route, which
      // checks the expected version.
      if (keyOf(world, scope)) return refuse(409, 'ADDRESS_KEY_EXISTS')
      const { public_key_b64, wrapped_private_key } = recordOf(body) as unknown as Parameters<typeof nextVersion>[3]
      const key_version = nextVersion(world, caller, scope, { public_key_b64, wrapped_private_key })
      return ok({ scope_key_id: scope.scope_id, public_key_b64, key_version })
    }),
    'POST /email/senders/:id/key/wrapped': ofSender((sender, { body }, caller) => {
      if (!reads(sender, caller)) return refuse(403, 'NOT_A_READER')
      const { wrapped_private_key, key_version, public_key_b64 } = recordOf(body)
      // The fields of `wrapped_private_key` are spread last and win over the outer ones of the
      // same name. The copy is stored under the caller's own `sub`, so nobody can write one for
      // another reader.
      const copy = { key_version, public_key_b64, ...recordOf(wrapped_private_key) }
      storeCopy(world, caller.person.sub, addressScope(sender), copy as unknown as Parameters<typeof storeCopy>[3])
      return ok()
    }),
    'POST /email/senders/:id/key/rotate': ofSender((sender, { body }, caller) => {
      const scope = addressScope(sender)
      const { expected_version, wraps, ...key } = recordOf(body)
      if (!decides(sender, caller)) return refuse(403, 'NOT_YOUR_ADDRESS')
      const current = currentVersion(keyOf(world, scope))
      if (!current) return refuse(404, 'NO_ADDRESS_KEY')
      // Guards against two rotations at once: when both start from version 3, the first makes
      // version 4 and the second is refused.
      if (current.key_version !== expected_version) return refuse(409, 'VERSION_CHANGED')
      // The wraps are stored before the new version is made, so a refused wrap leaves the current
      // key in force.
      const refusal = storeSealed(sender, caller, listOf(wraps) as Wrap[])
      if (refusal) return refusal
      const key_version = nextVersion(world, caller, scope, key as unknown as Parameters<typeof nextVersion>[3])
      tellOfWraps(world, caller.practiceId)
      return ok({ key_version, public_key_b64: key.public_key_b64 })
    }),
    'POST /email/senders/:id/key-updates': ofSender((sender, { body }, caller) => {
      if (!reads(sender, caller)) return refuse(403, 'NOT_A_READER')
      // Flattens the updates into one wrap per version: a device with sealed versions 1 and 2
      // becomes two wraps with the same `device_id` and `sub`.
      const wraps = listOf(recordOf(body).updates)
        .map(recordOf)
        .flatMap(({ device_id, sub, sealed }) =>
          listOf(sealed)
            .map(recordOf)
            .map(({ version: key_version, sealed_b64 }) => ({ device_id, sub, key_version, sealed_b64 }) as Wrap),
        )
      const refusal = storeSealed(sender, caller, wraps)
      if (refusal) return refusal
      // The devices that got it collect it at once.
      tellOfWraps(world, caller.practiceId)
      return ok()
    }),
    'POST /me/security-event': signedIn(world, ({ body }) => {
      records().events.push(body)
      return ok()
    }),
  }
}
