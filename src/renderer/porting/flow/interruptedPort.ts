import { createStore, useStore } from '#renderer/data/kept/createStore.ts'
import type { GuideStepKey } from '#renderer/porting/guides/guideSteps.ts'
import type { PortRecord } from '#shared/lines/porting.ts'

/**
 * The request on which a lock closed the flow, so that the page opens it again. Whoever goes to fetch a PIN at the old
 * carrier comes back to a locked screen.
 */
export const interruptedPort = createStore<{ portId: string; at: GuideStepKey } | null>(null)

/** A request in the flow; without a record, a new one. */
export interface OpenedPort {
  resume?: PortRecord
  /** The step at which a lock interrupted it. */
  at?: GuideStepKey
}

/** The interrupted request, if it is one of these. */
export function useInterruptedPort(ports: readonly PortRecord[]): OpenedPort | null {
  const interrupted = useStore(interruptedPort)
  const resume = ports.find(({ port_id }) => port_id === interrupted?.portId)
  return interrupted && resume ? { resume, at: interrupted.at } : null
}
