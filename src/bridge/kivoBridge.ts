/*
 * Turns the table of channel declarations into the object that the page calls. areaOf rebuilds an
 * area as a frozen object, going into nested areas, and methodOf turns an entry into a function on
 * the channel that channelOf gives. Calls go out through invoke, sends through send, and pushes
 * subscribe through on; the entry itself arranges the parameters or the payload.
 */
import type { Call, Push, Send } from '#shared/ipcChannels/define.ts'
import { channelOf } from '#shared/ipcChannels/define.ts'
import { areas, type KivoBridge } from '#shared/ipcChannels/index.ts'
import type * as transport from '#shell/inPage/transport.ts'

type Transport = Pick<typeof transport, 'invoke' | 'on' | 'send'>
type Entry = Call<string, unknown[], unknown, unknown> | Push<string, unknown, unknown[]> | Send<string, unknown[]>

const isEntry = (value: object): value is Entry => 'kind' in value

export function createKivoBridge({ invoke, on, send }: Transport): KivoBridge {
  const ask = (channel: string, argument: unknown) =>
    argument === undefined ? invoke(channel) : invoke(channel, argument)

  function methodOf(entry: Entry): (...params: never[]) => unknown {
    const channel = channelOf(entry.name)
    // The async matters: an error thrown by argumentOf becomes a rejection instead of reaching the
    // caller synchronously.
    if (entry.kind === 'call') return async (...params: unknown[]) => ask(channel, entry.argumentOf(...params))
    if (entry.kind === 'send') return (...params: unknown[]) => send(channel, ...entry.valuesOf(...params))
    return (listener: (...heard: unknown[]) => void) =>
      on(channel, (payload) => listener(...entry.listenerArguments(payload)))
  }

  function areaOf(area: object): object {
    const bridge: Record<string, unknown> = {}
    for (const [name, entry] of Object.entries(area)) {
      // Skipping unbridged keeps its channels out of the page's reach.
      if (name !== 'unbridged') bridge[name] = isEntry(entry) ? methodOf(entry) : areaOf(entry)
    }
    return Object.freeze(bridge)
  }

  // This script blocks the first paint, so each area is built on first use.
  const bridge = {}
  for (const name of Object.keys(areas) as (keyof typeof areas)[]) {
    let built: object | undefined
    // The closure keeps the built area, so later reads return the same object.
    Object.defineProperty(bridge, name, { enumerable: true, get: () => (built ??= areaOf(areas[name])) })
  }
  return Object.freeze(bridge) as KivoBridge
}
