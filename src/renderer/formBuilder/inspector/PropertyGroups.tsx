/*
 * Decides which collapsible groups of settings an element gets and gives each a short summary.
 * Signing and files depend on the element's type, rules and look on hasRules and hasLook, so an
 * element can have several groups or none. The parent owns which groups are open; toggles are just
 * reported to it.
 */
import { PanelGroup } from '#ui/panel/PanelGroup.tsx'

import { hasRules, rulesSummary } from './answerRules.ts'
import type { ElementEditorProps } from './editorProps.ts'
import { FilesFields } from './FilesFields.tsx'
import { LookFields } from './LookFields.tsx'
import { hasLook, lookSummary } from './questionLook.ts'
import { filesSummary, signingSummary } from './questionProperties.ts'
import { RulesFields } from './RulesFields.tsx'
import { SigningFields } from './SigningFields.tsx'

/**
 * The parent keeps these ids in its open list. An id whose group the current element lacks does no
 * harm, as that group isn't drawn.
 */
export type PropertyGroup = 'signing' | 'files' | 'rules' | 'look'

interface PropertyGroupsProps extends ElementEditorProps {
  open: readonly PropertyGroup[]
  onToggle: (group: PropertyGroup) => void
}

export function PropertyGroups({ spec, el, onSpec, open, onToggle }: PropertyGroupsProps) {
  // Builds the props that the groups share. The summary is made from the current element on each
  // render, whether the group is open or closed.
  const group = (id: PropertyGroup, title: string, summary: string) => ({
    title,
    summary,
    open: open.includes(id),
    onToggle: () => onToggle(id),
  })
  // RulesFields is keyed by element id because the phone rules inside it keep local state. Without
  // the key, moving from one phone question to another would carry over whether the mask box is
  // open.
  return (
    <>
      {el.type === 'signature' && (
        <PanelGroup {...group('signing', 'Signing', signingSummary(el))}>
          <SigningFields spec={spec} el={el} onSpec={onSpec} />
        </PanelGroup>
      )}
      {el.type === 'file' && (
        <PanelGroup {...group('files', 'Files', filesSummary(el))}>
          <FilesFields spec={spec} el={el} onSpec={onSpec} />
        </PanelGroup>
      )}
      {hasRules(el) && (
        <PanelGroup {...group('rules', 'Answer rules', rulesSummary(el))}>
          <RulesFields key={el.id} spec={spec} el={el} onSpec={onSpec} />
        </PanelGroup>
      )}
      {hasLook(el) && (
        <PanelGroup {...group('look', 'Look', lookSummary(el))}>
          <LookFields spec={spec} el={el} onSpec={onSpec} />
        </PanelGroup>
      )}
    </>
  )
}
