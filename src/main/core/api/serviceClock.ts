/*
 * Shares one service clock that reads local time through `runtime()` at each call.
 */
import { runtime } from '#main/core/runtime.ts'

import { createServiceClock } from './serviceClockCore.ts'

export const serviceClock = createServiceClock(() => runtime().now())
