/*
 * Takes reports that a device dialled an emergency number, keeps them in one list, and signals the
 * practice for 911 and 933. Two routes lead to the same `receive`: one names the line in the body,
 * the other in the path. The client's event id ties it together, as it makes repeats harmless and
 * also serves as the alert's envelope id.
 */
import { recordOf, textOf, textOrNull } from '#shared/values/read.ts'
import { lineRecords, ofLine, type Line } from '#standin/lines.ts'
import { ok, refuse, type Answer, type Routes } from '#standin/router.ts'
import { signedIn, type World } from '#standin/world.ts'

interface EmergencyReport {
  eventId: string
  code: string
  lineId: string
  sub: string
  deviceId: string | null
}

export const emergencyReports = (world: World) => world.feature<EmergencyReport[]>('emergencyReports', () => [])

/** Records a dial once per event id, and alerts the practice's computers to 911 and its test number. */
export function reportEmergencyDial(world: World, line: Line, report: Omit<EmergencyReport, 'lineId'>): void {
  const { eventId, code, sub, deviceId } = report
  // A repeated event id returns quietly, so a client can retry and still get ok without a second
  // alert.
  if (emergencyReports(world).some((one) => one.eventId === eventId)) return
  emergencyReports(world).push({ ...report, lineId: line.id })
  // Other three-digit codes, such as 988, are recorded by now but raise no alert.
  if (code !== '911' && code !== '933') return
  const alert = { envelope_id: eventId, code, by_sub: sub, device_id: deviceId, line_id: line.id }
  world.signal({ type: 'envelope:new', content_type: 'emergency_alert', ...alert }, { practiceId: line.practiceId })
}

export function emergencyReportRoutes(world: World): Routes {
  function receive(line: Line, body: unknown, sub: string): Answer {
    const { event_id, number, device_id } = recordOf(body)
    const [eventId, code] = [textOf(event_id), textOf(number)]
    // Needs exactly three digits, and an id of 8 to 80 letters, digits, underscores or hyphens.
    if (!/^[\w-]{8,80}$/.test(eventId) || !/^\d{3}$/.test(code)) return refuse(422, 'INVALID_REPORT')
    reportEmergencyDial(world, line, { eventId, code, sub, deviceId: textOrNull(device_id) })
    return ok({ ok: true })
  }

  return {
    'POST /practice/emergency-dialled': signedIn(world, ({ body }, { person, practiceId }) => {
      // A line of another practice gets the same refusal as an unknown one.
      const line = lineRecords(world).find((one) => one.id === recordOf(body).line_id && one.practiceId === practiceId)
      return line ? receive(line, body, person.sub) : refuse(403, 'LINE_NOT_IN_PRACTICE')
    }),
    'POST /lines/:id/emergency-dialled': ofLine(world, (line, { body }, { person }) => receive(line, body, person.sub)),
  }
}
