import { onTestFinished } from 'vitest'

import { openBus } from './bus.ts'
import { startOwnSession } from './ownSession.ts'

/** A session for the running test, and two connections to its bus: the application's and the desktop's. */
export async function testBuses() {
  const session = await startOwnSession()
  onTestFinished(session.stop)
  Object.assign(process.env, session.env)
  const [application, desktop] = await Promise.all([openBus('session'), openBus('session')])
  if (!application || !desktop) throw new Error('NO_BUS')
  return { session, application, desktop }
}
