import { Variant } from '@jellybrick/dbus-next'

import type { Bus } from './bus.ts'

/** The number on the application's icon in the dock, for the Linux docks that draw one. */
export function setBadge(bus: Bus, appId: string, count: number): void {
  const properties = { count: new Variant('x', BigInt(count)), 'count-visible': new Variant('b', count > 0) }
  const values = [`application://${appId}.desktop`, properties]
  bus.tell('/kivo', 'com.canonical.Unity.LauncherEntry', 'Update', 'sa{sv}', ...values)
}
