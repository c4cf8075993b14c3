import type { KivoBridge } from '#shared/ipcChannels/index.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import { recordOf, textOrNull } from '#shared/values/read.ts'

/** Saves a line's 911 address, null for the practice default, and so sets up its 911 again. Returns the new line. */
export async function saveE911Address(
  line: ServerLine,
  operations: Pick<KivoBridge['lineControls'], 'setLineEmergency' | 'all'>,
  addressId = line.emergency_address_id ?? null,
): Promise<ServerLine> {
  const answer = recordOf(await operations.setLineEmergency(line.id, addressId))
  // The setup has been started, so a failed read must not report it as failed.
  const lines = await operations.all().catch(() => [])
  return (
    lines.find(({ id }) => id === line.id) ?? {
      ...line,
      emergency_address_id: addressId,
      emergency_status: textOrNull(answer.emergency_status) ?? line.emergency_status ?? null,
      emergency_updated_at: new Date().toISOString(),
    }
  )
}
