import { useState } from 'react'

import type { PageProps } from '#renderer/frame/shell/feature.ts'
import { isEditorKey } from '#renderer/practice/reminders/builtinWords.ts'

import { BuiltinEditor } from './builtins/BuiltinEditor.tsx'
import { AutomationEditor } from './editor/AutomationEditor.tsx'
import { JourneyPage } from './journey/JourneyPage.tsx'
import { AutomationsList } from './list/AutomationsList.tsx'

const JOURNEY = ['journey', 'client_journey']

/**
 * The id of the next new automation. Its editor stays open when the first save moves the address from "new" to the id,
 * and coming back to "new" from anywhere starts another one.
 */
function useDraftId(screen: string): string {
  const [draft, setDraft] = useState({ screen: '', id: '' })
  if (draft.screen === screen) return draft.id
  const id = screen === 'new' ? `flow_${crypto.randomUUID()}` : screen === draft.id ? draft.id : ''
  setDraft({ screen, id })
  return id
}

export function AutomationsPage(props: PageProps<'AutomationsPage'>) {
  const [screen = '', builtin] = (props.subPath ?? '').split('/')
  const draftId = useDraftId(screen)

  if (screen === 'journey' || (screen === 'builtin' && JOURNEY.includes(builtin ?? '')))
    return <JourneyPage {...props} />
  if (screen === 'builtin' && isEditorKey(builtin))
    return <BuiltinEditor key={builtin} {...props} builtinKey={builtin} />
  if (screen === '' || screen === 'builtin') return <AutomationsList {...props} />
  const flowId = screen === 'new' ? draftId : screen
  return <AutomationEditor key={flowId} {...props} flowId={flowId} isNew={flowId === draftId} />
}
