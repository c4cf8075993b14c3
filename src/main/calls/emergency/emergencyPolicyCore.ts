import type { JsonFile } from '#main/core/jsonFile.ts'
import { warnOf, type LogEvent } from '#main/core/logEvent.ts'
import { emergencyCallsOf, type EmergencyCalls } from '#shared/calls/emergencyWording.ts'
import { recordOf, textsIn } from '#shared/values/read.ts'

/** Remembers the lines of a demo account on which the service has turned emergency calls off. */
export function createEmergencyPolicy(file: Pick<JsonFile, 'read' | 'write'>, warn: LogEvent) {
  let loaded: Set<string> | null = null
  const blocked = () => (loaded ??= new Set(textsIn(recordOf(file.read()).blocked_demo_lines).filter(Boolean)))

  /** A line about which the service says nothing stays as it is. */
  function noteLines(lines: Record<string, unknown>[]): void {
    let changed = false
    for (const { id, emergency_calls } of lines) {
      const calls = emergencyCallsOf(emergency_calls)
      if (typeof id !== 'string' || !calls || calls === forLine(id)) continue
      if (calls === 'blocked_demo') blocked().add(id)
      else blocked().delete(id)
      changed = true
    }
    if (changed) file.write({ blocked_demo_lines: [...blocked()] }).catch(warnOf(warn, 'emergency_policy_store_failed'))
  }

  const forLine = (lineId: string): EmergencyCalls => (blocked().has(lineId) ? 'blocked_demo' : 'allowed')

  return { noteLines, forLine, forget: () => void (loaded = null) }
}
