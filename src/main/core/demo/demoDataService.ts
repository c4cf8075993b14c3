import { getDb } from '#main/core/database/db.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'

import { seedDemoData, seedTeamChatDevData } from './demoDataStore.ts'

/** Only development runs have demo rows. A failed seed is printed and doesn't stop the start. */
export function seedDevelopmentData(): void {
  if (runtime().packaged) return
  const now = runtime().now()
  try {
    seedDemoData(getDb(), now)
    console.log('[seed] The demo data is filled in.')
  } catch (error) {
    console.error('[seed] Failed:', error)
  }
  try {
    seedTeamChatDevData(getDb(), now, logger.info)
  } catch (error) {
    console.error('[seed:teamChat] Failed:', error)
  }
}
