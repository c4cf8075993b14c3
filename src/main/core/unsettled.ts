import { randomUUID } from 'node:crypto'

import { runtime } from './runtime.ts'
import { onSessionEnd } from './session/sessionEnd.ts'
import { createUnsettled } from './unsettledCore.ts'

export const unsettled = createUnsettled({ now: () => runtime().now(), newId: randomUUID })

onSessionEnd('left', 'unsettled requests', unsettled.clear)
