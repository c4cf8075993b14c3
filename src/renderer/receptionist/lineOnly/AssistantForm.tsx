/*
 * Lays out the editor of the receptionist: the switch on top and, while it is on, the tab bar with
 * the open tab below. The record and `change` come from the dialog and are handed on to the tabs.
 * State that must outlive a tab is held above it: the picked hours here, the crisis draft and the
 * open tab in the parent.
 */
import { useState } from 'react'

import { MasterSwitch } from '#renderer/lineDialogs/FormParts.tsx'
import { useServerLines } from '#renderer/lines/useServerLines.ts'
import { CrisisCallsSection } from '#renderer/receptionist/crisis/CrisisCallsSection.tsx'
import type { DraftedCrisis } from '#renderer/receptionist/crisis/useCrisisDraft.ts'
import { parseHoursString, type DayHours } from '#renderer/receptionist/hoursString.ts'
import { aiWhenOf } from '#shared/lines/lineRouting.ts'
import { Banner } from '#ui/Banner.tsx'
import { TabBar } from '#ui/TabBar.tsx'

import { ActionsTab } from './ActionsTab.tsx'
import { AdvancedTab } from './AdvancedTab.tsx'
import { knowledgeOf, type TabProps } from './assistantRecord.ts'
import { GeneralTab } from './GeneralTab.tsx'
import { KnowledgeTab } from './KnowledgeTab.tsx'

export type AssistantTab = 'general' | 'knowledge' | 'actions' | 'crisis' | 'advanced'

/** Nothing is shown as chosen that isn't stored. */
const NO_HOURS: DayHours = { days: [], start: '', end: '' }

interface AssistantFormProps extends TabProps {
  lineId: string
  crisis: DraftedCrisis
  tab: AssistantTab
  onTab: (tab: AssistantTab) => void
}

/**
 * The hours are parsed once, at mount, so `record` has to be loaded by then. From there on the
 * picker's state leads and the text in the record follows it; a later change of the text alone
 * wouldn't show in the picker.
 */
export function AssistantForm({ lineId, record, change, crisis, tab, onTab }: AssistantFormProps) {
  // The text can't hold every state of the picker, such as times without a day.
  const [hours, setHours] = useState(() => parseHoursString(knowledgeOf(record).hours, NO_HOURS))
  const shared = { record, change }
  // A missing list counts as 0, and the tab's label then goes without a number. Three actions give
  // "Actions (3)".
  const actions = record.actions?.length ?? 0
  // Anything but a plain `true` counts as off, so a record without the field shows the switch off.
  const isOff = record.enabled !== true
  // Undefined until the lines have loaded, and also when none of them has this id, hence the `?.`
  // where it is used.
  const line = useServerLines().data?.find(({ id }) => id === lineId)

  function setEnabled(enabled: boolean) {
    change({ enabled })
    // Its tab goes, and with it what wasn't saved there.
    if (!enabled) crisis.discard()
  }

  return (
    <>
      <MasterSwitch
        title="Enable AI Receptionist"
        note='Handles calls when routing is set to "AI"'
        checked={record.enabled === true}
        onChange={setEnabled}
      />
      {isOff && aiWhenOf(line?.forwarding_rule, true) !== 'off' && (
        <Banner>While it’s off, the calls that Call Routing sends to it go to voicemail.</Banner>
      )}
      {record.enabled && (
        <>
          <TabBar<AssistantTab>
            aria-label="AI Receptionist"
            items={[
              { value: 'general', label: 'General' },
              { value: 'knowledge', label: 'Knowledge' },
              { value: 'actions', label: actions > 0 ? `Actions (${actions})` : 'Actions' },
              { value: 'crisis', label: crisis.unsaved ? 'Crisis calls •' : 'Crisis calls' },
              { value: 'advanced', label: 'Advanced' },
            ]}
            value={tab}
            onChange={onTab}
          />
          {tab === 'general' && <GeneralTab {...shared} />}
          {tab === 'knowledge' && <KnowledgeTab {...shared} hours={hours} onHours={setHours} />}
          {tab === 'actions' && <ActionsTab {...shared} />}
          {/* Stays, so that a running test call is followed from any tab. */}
          <div hidden={tab !== 'crisis'}>
            <CrisisCallsSection crisis={crisis} lineId={lineId} />
          </div>
          {tab === 'advanced' && <AdvancedTab {...shared} />}
        </>
      )}
    </>
  )
}
