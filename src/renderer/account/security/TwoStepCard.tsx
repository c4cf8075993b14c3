/*
 * Lists the team with the state of their two-step sign-in and lets the viewer reset it for
 * somebody else. Pressing Reset stores that member, which opens the confirmation; once the reset
 * is done, the dialog closes and the section's queries are read again, so the list can show the
 * new state.
 */
import { useState } from 'react'

import { RowEnd } from '#renderer/account/settings/SectionLayout.tsx'
import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import { reloadQueries } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { TwoStepMember } from '#shared/account/account.ts'
import { firstName } from '#shared/values/words.ts'
import { Avatar } from '#ui/Avatar.tsx'
import { DangerDialog } from '#ui/dialogs/DangerDialog.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { StatusTag } from '#ui/StatusTag.tsx'

import { SECURITY_KEY } from './securityKey.ts'

/** Those who still have to set it up come first. */
const byNeed = (one: TwoStepMember, other: TwoStepMember) =>
  Number(one.two_step.enrolled) - Number(other.two_step.enrolled) || one.name.localeCompare(other.name)

export function TwoStepCard() {
  const [resetting, setResetting] = useState<TwoStepMember | null>(null)
  const members = useLoad({ key: [...SECURITY_KEY, 'twoStep'], load: () => window.kivo.practiceSecurity.twoStep() })

  // Reset appears just for members who are enrolled and aren't the viewer: before setup there is
  // nothing to reset, and one's own sign-in isn't changed from here.
  function row(member: TwoStepMember) {
    const { name, you } = member
    const { enrolled } = member.two_step
    return (
      <SettingsRow
        key={member.user_id}
        icon={<Avatar name={name} src={member.avatar_url} tone="soft" />}
        label={name}
        description={you && 'You'}
        control={
          <RowEnd>
            {enrolled && !you && <LinkButton onClick={() => setResetting(member)}>Reset…</LinkButton>}
            <StatusTag tone={enrolled ? 'tint' : 'urgent'}>{enrolled ? 'On' : 'Not set up'}</StatusTag>
          </RowEnd>
        }
      />
    )
  }

  // toSorted copies the loaded list, so the cached array keeps its order. byNeed subtracts 0 or 1:
  // with Ana enrolled and Zoe not, Ana against Zoe gives 1 - 0 = 1, so Zoe comes first, and equal
  // states fall through to the name.
  return (
    <SettingsSection title="Two-step sign-in" description="Everyone needs it to open patient information.">
      <Loaded from={members} what="team members" placeholder={<SkeletonList rows={2} label="Loading…" />}>
        {(list) => list.toSorted(byNeed).map(row)}
      </Loaded>
      {resetting && (
        <ResetModal
          member={resetting}
          onClose={() => setResetting(null)}
          onDone={() => {
            setResetting(null)
            void reloadQueries(SECURITY_KEY)
          }}
        />
      )}
    </SettingsSection>
  )
}

/**
 * onClose and onDone travel through the rest props to DangerDialog, which gets the reset itself as
 * run.
 */
function ResetModal({ member, ...callbacks }: { member: TwoStepMember; onClose: () => void; onDone: () => void }) {
  // Falls back to the full name when no first name can be taken from it, so the sentences below
  // still have a subject.
  const first = firstName(member.name) ?? member.name
  return (
    <DangerDialog
      title={`Reset two-step sign-in for ${member.name}?`}
      lede={`Use this when ${first} has lost their phone and their recovery code.`}
      bullets={[
        `${first}’s passkey or authenticator app stops working.`,
        `${first} is signed out on every device and gets an email.`,
        `${first} sets up two-step again at the next sign-in.`,
      ]}
      keepLabel="Cancel"
      confirmLabel="Reset two-step"
      busyLabel="Resetting…"
      run={() => window.kivo.users.resetMfa(member.user_id)}
      {...callbacks}
    />
  )
}
