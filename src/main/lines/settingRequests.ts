import { byStatus } from '#main/core/api/bodyOrThrow.ts'
import { createAsk, recordIn, type AskDeps } from '#main/core/api/createAsk.ts'
import { linePath } from '#main/core/api/paths.ts'
import { isRecordObject } from '#shared/values/read.ts'

import { checkedSettings } from './checkedSettings.ts'

/** How a line's settings are read and saved, each as a whole. */
export function createSettingRequests({ request, requireSession }: AskDeps) {
  const ask = createAsk({ request, requireSession })

  /** One setting of a line: its path, its field name and the name of its errors. */
  function setting(path: string, field: string, tag: string, failing = byStatus) {
    return {
      read: async (lineId: string) => recordIn(await ask(linePath(lineId, path), `${tag}_get_failed`, byStatus)),
      save: async (lineId: string, settings: unknown) => {
        const call = { method: 'PATCH', body: { [field]: checkedSettings(settings) }, repeatable: true }
        const stored = recordIn(await ask(linePath(lineId, path), `${tag}_update_failed`, failing, call))
        return isRecordObject(stored) ? stored : settings
      },
    }
  }

  /**
   * Null only when the service says that there is none: a failed read must not look empty and then be saved as empty.
   */
  async function readIfThere(path: string, tag: string, none: number[]): Promise<unknown> {
    await requireSession()
    const answer = await request(path)
    if (none.includes(answer.status)) return null
    if (answer.outcome !== 'done') throw byStatus(tag, answer)
    return recordIn(answer.data)
  }

  return { setting, readIfThere }
}
