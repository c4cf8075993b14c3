import { deviceKind } from '#shared/account/devices.ts'
import { modeNow, ringsComputers } from '#shared/lines/lineRouting.ts'
import {
  isPaused,
  type RingingDevice,
  type RingingPeople,
  type RingingPerson,
  type ServerLine,
} from '#shared/lines/lines.ts'
import type { PracticeHours } from '#shared/lines/practiceHours.ts'

function computerLabel(userAgent: string): string {
  if (userAgent.includes('Mac')) return 'This Mac'
  return userAgent.includes('Windows') ? 'This PC' : 'This computer'
}

export const COMPUTER_LABEL = computerLabel(navigator.userAgent)

export interface ThisComputer {
  /** The line on whose shared login the call client is ready. */
  readyLineId: string | null
  /** Whether that line has a linked phone; null while unknown. */
  phoneLinked: boolean | null
  /** The lines that ring here through the person's own call identity. */
  identityLines: string[]
  deviceId: string | null
}

const anyDevice = (ringing: RingingPeople | null) => !!ringing?.people.some(({ devices }) => devices.length > 0)

/** Whether this computer rings through the line's shared login, rather than as one of a person's devices. */
function thisComputerRings(line: ServerLine, computer: ThisComputer, ringing: RingingPeople | null): boolean {
  if (computer.identityLines.includes(line.id) || computer.readyLineId !== line.id || anyDevice(ringing)) return false
  return ringsComputers(line.forwarding_rule?.ring_targets) || computer.phoneLinked === false
}

export type ComputerRing = 'rings' | 'line_closed' | 'not_ringing'

export interface RingFacts {
  computer: ThisComputer
  ringing: RingingPeople | null
  hours: PracticeHours | null
  now: number
}

export function computerRing(line: ServerLine, { computer, ringing, hours, now }: RingFacts): ComputerRing | null {
  if (!thisComputerRings(line, computer, ringing)) return null
  const { mode, source } = modeNow(line, hours, now)
  if (source === 'closure') return 'line_closed'
  return mode === 'ring' ? 'rings' : 'not_ringing'
}

/** Those who aren't paused and have a device that rings. Where no devices are known, everyone who isn't paused. */
export function peopleWhoRing(ringing: RingingPeople | null, now: number): RingingPerson[] {
  const byDevice = anyDevice(ringing)
  return (ringing?.people ?? []).filter(
    (person) => !isPaused(person, now) && (!byDevice || person.devices.some(({ rings }) => rings)),
  )
}

export interface Ringer {
  name: string
  devices: number
}

export const ringersWithComputer = (ringing: RingingPeople | null, now: number, computer: string | null): Ringer[] => [
  ...peopleWhoRing(ringing, now).map(({ name, devices }) => ({
    name: name || 'Someone',
    devices: devices.filter(({ rings }) => rings).length,
  })),
  ...(computer ? [{ name: computer, devices: 1 }] : []),
]

export type Unheard = 'nobody' | 'no_device'

/** Why a ringing line reaches nobody, or may not: older phones ring through the line itself, and nothing tells of them. */
export function unheardBy(ringers: readonly Ringer[]): Unheard | null {
  if (ringers.length === 0) return 'nobody'
  return ringers.every(({ devices }) => devices === 0) ? 'no_device' : null
}

export interface MyDevice extends RingingDevice {
  thisComputer: boolean
  label: string
}

export function myDevices(ringing: RingingPeople | null, deviceId: string | null): MyDevice[] {
  return (ringing?.people.find(({ me }) => me)?.devices ?? [])
    .map((device) => {
      const thisComputer = device.device_id === deviceId
      const kind = deviceKind(device.platform) === 'computer' ? 'Computer' : 'Phone'
      return { ...device, thisComputer, label: thisComputer ? COMPUTER_LABEL : device.name || kind }
    })
    .toSorted((one, other) => Number(other.thisComputer) - Number(one.thisComputer))
}

/** The record with the viewer's own pause as this computer knows it, so that a pause shows at once. */
export const withMyPause = (ringing: RingingPeople, paused_until: string | null): RingingPeople => ({
  people: ringing.people.map((person) => (person.me ? { ...person, paused_until } : person)),
})

export const withDeviceRings = (ringing: RingingPeople, deviceId: string, rings: boolean): RingingPeople => ({
  people: ringing.people.map((person) => ({
    ...person,
    devices: person.devices.map((device) => (device.device_id === deviceId ? { ...device, rings } : device)),
  })),
})
