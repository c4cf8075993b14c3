/*
 * Shows the team table to admins and a short note on whom to ask to everyone else.
 */
import { SectionHead, SectionLayout } from '#renderer/account/settings/SectionLayout.tsx'
import type { SectionProps } from '#renderer/frame/shell/feature.ts'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

import { TeamTable } from './TeamTable.tsx'

/**
 * Used by both branches, so that the heading is the same either way.
 */
const HEAD = { title: 'Team', sub: 'Who’s on your practice and what they can do.' }

export function TeamSection({ admin, session, lines, onLinesChanged }: SectionProps) {
  // TeamTable is mounted only in this branch, so its loads of the team and the memberships don't
  // start for others.
  if (admin) {
    return (
      <TeamTable
        head={<SectionHead {...HEAD} />}
        myEmail={session.user_email}
        lines={lines}
        onLinesChanged={onLinesChanged}
      />
    )
  }
  return (
    <SectionLayout {...HEAD}>
      <SettingsSection>
        <SettingsRow
          label="Only owners and admins manage the team"
          description="Ask one of them to invite someone or change a role."
        />
      </SettingsSection>
    </SectionLayout>
  )
}
