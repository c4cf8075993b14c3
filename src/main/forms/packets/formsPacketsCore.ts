/*
 * Lists, creates, changes and deletes form packets through the service's API, and lists the forms
 * they can hold. Answers pass through the helpers of `packetRecords.ts`, so callers get normalized
 * packets. Writes allow for a lost answer: `create` can look for a packet that an earlier attempt
 * made, and `save` reads the packet back to see whether the change arrived. Saving and removing
 * share one queue per packet. Every operation asks for a session before its first request.
 */
import { isDeepStrictEqual } from 'node:util'

import { bodyOrThrow } from '#main/core/api/bodyOrThrow.ts'
import { idInPath } from '#main/core/api/paths.ts'
import { dataOf, type ApiRequest, type ServiceAnswer } from '#main/core/signedInRequest.ts'
import type { createUnsettled } from '#main/core/unsettledCore.ts'
import type { NewPacket, Packet, PacketFormOption, PacketItem, PacketPatch } from '#shared/forms/packets.ts'
import { createInTurn } from '#shared/values/inTurn.ts'
import { isRecordObject, listOf, recordOf, textOf } from '#shared/values/read.ts'

import { formOption, mergeItems, normalizeItems, normalizePacket, packetPutBody, statsOf } from './packetRecords.ts'

/** The statistics cover this many of the newest sends. */
const STATS_WINDOW = 200

export interface FormsPacketsDeps {
  request: ApiRequest
  requireSession: () => Promise<unknown>
  unsettled: Pick<ReturnType<typeof createUnsettled>, 'send'>
  /** The earliest that the service's clock can have read at a local time. */
  earliestAt: (localTime: number) => number
}

const pathOf = (bundleId: string) => `/bundles/${idInPath(bundleId)}`
const newIdIn = (data: unknown) => textOf(recordOf(data).bundle_id)

export function createFormsPacketsCore({ request, requireSession, unsettled, earliestAt }: FormsPacketsDeps) {
  // The turns hold within this one core. A second core would have a queue of its own, and saves
  // through the two could overlap.
  const inTurn = createInTurn()

  const read = async (tag: string, path: string) =>
    recordOf(bodyOrThrow(tag, await request(path, { usable: isRecordObject })))
  // For reads whose failure is bearable: null stands for no usable record, where `read` throws
  // under its tag.
  const readOrNull = async (path: string) => [dataOf(await request(path))].find(isRecordObject) ?? null
  const rows = async () => listOf((await read('packets_list_failed', '/bundles')).bundles).map(recordOf)

  async function forms(): Promise<PacketFormOption[]> {
    await requireSession()
    return listOf((await read('forms_list_failed', '/forms')).data)
      .flatMap((row) => formOption(row) ?? [])
      .sort((one, other) => one.name.localeCompare(other.name))
  }

  // Gives a list so that a row without an id vanishes in the `flat` of `list`. If the single read
  // fails, the listed row still shows, with `items_loaded` false to keep missing items apart from
  // an empty packet.
  async function readWhole(row: Record<string, unknown>): Promise<Packet[]> {
    const listed = normalizePacket(row)
    if (!listed.bundle_id) return []
    const whole = await readOrNull(pathOf(listed.bundle_id))
    return [whole ? normalizePacket({ ...row, ...whole }) : { ...listed, items_loaded: false }]
  }

  async function list(): Promise<Packet[]> {
    await requireSession()
    const listed = await rows()
    // The statistics are fetched along with the packets. If they can't be read, `sends` is null
    // and so is `stats` of each packet, which isn't the same as zero sends.
    const [sends, ...packets] = await Promise.all([
      readOrNull(`/intake-assignments?limit=${STATS_WINDOW}`),
      ...listed.map(readWhole),
    ])
    return packets
      .flat()
      .map((packet) => ({ ...packet, stats: sends && statsOf(packet.bundle_id, listOf(sends.assignments)) }))
      .sort((one, other) => (other.updated_at ?? '').localeCompare(one.updated_at ?? ''))
  }

  /** The packet that an attempt at that local time created, if any. */
  async function findCreated(name: string, at: number): Promise<ServiceAnswer | null> {
    // The name alone could match an older packet, so the date has to fit as well. A packet without
    // a readable date gives NaN, which fails the comparison. The result has the shape of a service
    // answer, so `create` reads the id from it as from a real one.
    const created = (await rows())
      .map(normalizePacket)
      .find((packet) => packet.name === name && Date.parse(packet.updated_at ?? '') >= earliestAt(at))
    return created ? { status: 200, outcome: 'done', data: created } : null
  }

  async function create({ name, description }: NewPacket): Promise<Packet> {
    await requireSession()
    const body = { name, title: name, description, enabled: true, items: [] }
    // An answer without a new id isn't usable, as the read-back below needs that id.
    const answer = await unsettled.send(
      { operation: 'create packet', target: name, content: null },
      () => null,
      () => request('/bundles', { method: 'POST', body, usable: (data) => !!newIdIn(data) }),
      ({ at }) => findCreated(name, at),
    )
    const bundle_id = newIdIn(bodyOrThrow('packet_create_failed', answer))
    // The packet exists by now, so a failed read-back is no failure.
    return normalizePacket({ bundle_id, ...((await readOrNull(pathOf(bundle_id))) ?? body) })
  }

  /**
   * Each save replaces the whole packet. Two at once could undo each other, so they take turns. `itemsBefore` are the forms
   * that were on screen before a change of `items`.
   */
  const save = (bundleId: string, patch: PacketPatch, itemsBefore?: PacketItem[]): Promise<Packet> =>
    inTurn(bundleId, async () => {
      await requireSession()
      const before = await read('packet_get_failed', pathOf(bundleId))
      // Merges three states: the items once on screen, those wanted now and those stored. Without
      // `itemsBefore` there is nothing to compare with, and `patch.items` replaces the stored
      // items as it is.
      const items = patch.items && itemsBefore && mergeItems(itemsBefore, patch.items, normalizeItems(before.items))
      const body = packetPutBody(before, { ...patch, ...(items && { items }) })
      const answer = await request(pathOf(bundleId), { method: 'PUT', body })
      // A clear refusal ends the save here. An unknown outcome goes on, as the read-back may show
      // that the change arrived after all.
      if (answer.outcome !== 'unknown') bodyOrThrow('packet_save_failed', answer)
      const after = await readOrNull(pathOf(bundleId))
      // Both sides are compared in the form of a PUT body; the empty patch turns what was read
      // into the body that would leave it unchanged.
      const arrived = after && isDeepStrictEqual(packetPutBody(after, {}), body)
      // Reached when the read-back failed or differs. A good answer passes and the save counts; an
      // unknown one throws, since nothing confirms it.
      if (!arrived) bodyOrThrow('packet_save_failed', answer)
      // Without a read-back, the result is put together from the packet read before and the body
      // sent.
      return normalizePacket({ bundle_id: bundleId, ...(after ?? { ...before, ...body }) })
    })

  const remove = (bundleId: string): Promise<void> =>
    inTurn(bundleId, async () => {
      await requireSession()
      const answer = await request(pathOf(bundleId), { method: 'DELETE' })
      // A 404 means that the packet is already gone, so removing it twice succeeds.
      if (answer.status !== 404) bodyOrThrow('packet_delete_failed', answer)
    })

  return { forms, list, create, save, remove }
}
