/*
 * Keeps a log of changes for each practice. Ids are turned into names when an entry is written, so
 * a later change of name leaves old entries as they were.
 */
import { randomUUID } from 'node:crypto'

import type { LinkRequest } from '#shared/account/keyApi.ts'
import { fullName, timestamp, type Caller, type World } from '#standin/world.ts'

export interface Change {
  kind: string
  /** The people's subjects. */
  actor: string
  target?: string
  invitee?: { email: string; role: string }
  deviceId?: string
  at?: string
}

/**
 * The practice id is part of the key, which keeps the logs apart. Callers push into the returned
 * array, so it has to be the stored one.
 */
export const activityOf = (world: World, practiceId: string) =>
  world.feature<{ created_at: string }[]>(`practiceActivity:${practiceId}`, () => [])

/** Adds an entry to the practice's activity log. */
export function recordActivity(world: World, practiceId: string, change: Change): void {
  const { people, devices } = world.records
  // An unknown or absent subject gives undefined rather than an error.
  const named = (sub: string | undefined) => {
    const person = people.find((one) => one.sub === sub)
    return person && { user_id: person.sub, name: fullName(person) }
  }
  const device = devices.find((one) => one.deviceId === change.deviceId)
  const item = {
    id: randomUUID(),
    kind: change.kind,
    actor: named(change.actor),
    target: change.invitee ?? named(change.target),
    device: device && { name: device.name, kind: device.platform === 'desktop' ? 'computer' : 'phone' },
    created_at: change.at ?? timestamp(world),
  }
  // Entries stand in the order of recording, even when `at` gives an earlier time.
  activityOf(world, practiceId).push(item)
}

/**
 * The caller who answered is the actor; whoever sent the request is the target.
 */
export const recordLinkAnswer = (world: World, { practiceId, person }: Caller, request: LinkRequest, kind: string) =>
  recordActivity(world, practiceId, {
    kind,
    actor: person.sub,
    target: request.requester_sub,
    deviceId: request.device_id,
  })
