/*
 * Holds the dialog for one line's AI receptionist: `read` turns the stored config into a full
 * record, the form edits it, and `write` sends it back. The crisis settings are a draft of their
 * own beside that record, and `write` saves them first, so that a failure there leaves the AI
 * config unsent. The open tab is kept here because a failed save has to switch it.
 */
import { useState } from 'react'

import { LineDialog, type LineModalProps } from '#renderer/lineDialogs/LineDialog.tsx'
import { useCrisisDraft } from '#renderer/receptionist/crisis/useCrisisDraft.ts'
import { DEFAULT_ASSISTANT } from '#renderer/receptionist/practicePresets.ts'
import type { AiAssistantConfig } from '#shared/practice/receptionist.ts'
import { webLink } from '#shared/values/links.ts'
import { mapNewest, type Newest } from '#shared/values/newest.ts'

import { AssistantForm, type AssistantTab } from './AssistantForm.tsx'
import { knowledgeOf } from './assistantRecord.ts'

export interface AiAssistantModalProps extends LineModalProps {
  practiceName?: string
}

/** The line-only build's editor of a line's AI receptionist. Mounted while it is open. */
export function AiAssistantModal({ practiceName, ...props }: AiAssistantModalProps) {
  const { line } = props
  const [tab, setTab] = useState<AssistantTab>('general')
  const crisis = useCrisisDraft(line)
  const [crisisFailed, setCrisisFailed] = useState(false)

  // Later spreads win, so a stored `enabled: false` stays off, and a line with nothing stored
  // takes the defaults. An empty practice name falls back to the prop, then to the line's own
  // name.
  async function read(): Promise<AiAssistantConfig> {
    const stored = await window.kivo.aiPanel.config(line.id)
    const knowledge = knowledgeOf(stored ?? {})
    return {
      ...DEFAULT_ASSISTANT,
      // A record without the field answers calls.
      ...(stored && { enabled: true }),
      ...stored,
      knowledge_base: { ...knowledge, practice_name: knowledge.practice_name || practiceName || line.display_name },
    }
  }

  async function write(record: Newest<AiAssistantConfig>) {
    // While the receptionist is off, `crisis.save` isn't called, and the record goes out alone.
    const isHeldUp = record.enabled === true && !(await crisis.save())
    setCrisisFailed(isHeldUp)
    if (isHeldUp) {
      setTab('crisis')
      const what = crisis.isUncertain()
        ? 'Kivo can’t tell whether the crisis settings were saved.'
        : 'Crisis settings weren’t saved.'
      return { ok: false, message: `${what} See the Crisis calls tab.` }
    }
    // `||` and not `??`, so that an empty string is sent as null too.
    const sent = mapNewest(record, (newest) => ({
      ...newest,
      practice_type: newest.practice_type || null,
      telnyx_assistant_id: newest.telnyx_assistant_id || null,
    }))
    return window.kivo.aiPanel.save(line.id, sent)
  }

  return (
    <LineDialog
      {...props}
      title="AI Receptionist"
      width={680}
      savedText="AI receptionist saved"
      read={read}
      write={write}
      refusalOf={({ enabled, actions = [] }) => {
        // The first bad link is the one named. An action with an empty address passes, and with
        // the receptionist off no link is checked.
        const wrong = enabled && actions.find(({ url }) => url && !webLink(url, { dotted: true }))
        return wrong ? `The link “${wrong.name}” must be a public https:// address. See the Actions tab.` : null
      }}
      errorGone={crisisFailed && !crisis.unsaved}
    >
      {(record, change) => (
        <AssistantForm lineId={line.id} record={record} change={change} crisis={crisis} tab={tab} onTab={setTab} />
      )}
    </LineDialog>
  )
}
