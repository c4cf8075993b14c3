// The channels as lists, for the main process only, so that no page pays for building them.

import { channelOf, type CallName, type PushName } from './define.ts'
import { areas, type Areas } from './index.ts'

interface Declared {
  kind: 'call' | 'push' | 'send'
  name: string
  safeBecause?: string
}

const isDeclared = (entry: object): entry is Declared => 'kind' in entry
const declaredIn = (area: object): Declared[] =>
  Object.values(area).flatMap((entry: object) => (isDeclared(entry) ? [entry] : declaredIn(entry)))

export const declared = declaredIn(areas)

type Constant = Exclude<CallName<Areas> | PushName<Areas>, Lowercase<string>>

/** The channel of each constant. Lower-case names are channels themselves and aren't listed. */
export const IPC = Object.fromEntries(
  declared.filter(({ name }) => name !== name.toLowerCase()).map(({ name }) => [name, channelOf(name)]),
) as Readonly<Record<Constant, string>>
