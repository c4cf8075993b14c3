/*
 * Puts together the profile tab: photo, name, email, mobile and role, with account deletion below.
 * One settings snapshot feeds the photo, name and email rows, and saved photos and names are
 * merged back into it, so the rows agree without a new read. The mobile row loads its own data,
 * and the email modal sits outside the loaded part.
 */
import { useState } from 'react'

import { DeleteAccountCard } from '#renderer/account/closing/DeleteAccountCard.tsx'
import { SectionLayout } from '#renderer/account/settings/SectionLayout.tsx'
import { useSettingsSnapshot } from '#renderer/data/practice/useSettingsSnapshot.ts'
import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import type { SectionProps } from '#renderer/frame/shell/feature.ts'
import type { SettingsSnapshot } from '#shared/account/settingsSnapshot.ts'
import { roleLabel } from '#shared/team/roles.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

import { EmailModal } from './EmailModal.tsx'
import { MobileRow } from './MobileRow.tsx'
import { NameRows } from './NameRows.tsx'
import { PhotoRow } from './PhotoRow.tsx'

/**
 * The avatar's name falls through blank strings with ||: empty first and last names give '' after
 * the trim, then the session's name and its email are tried. The role uses ??, so just null or
 * undefined moves on to the session's role and then to 'member'.
 */
export function ProfileSection({ session, owner, practiceName }: SectionProps) {
  const snapshot = useSettingsSnapshot()
  const [changingEmail, setChangingEmail] = useState(false)
  // Used outside Loaded too, where the snapshot may not be there yet, hence the session's address
  // as a fallback.
  const email = snapshot.data?.user.email ?? session.user_email
  // The merge starts from the current snapshot, not the rendered one, so saving a name right after
  // a photo keeps the new avatar_url.
  const changeUser = (changes: Partial<SettingsSnapshot['user']>) =>
    snapshot.set((current) => ({ ...current, user: { ...current.user, ...changes } }))

  return (
    <SectionLayout title="Profile" sub="How your team sees you.">
      {/* No field before the read: a first name saved beside an empty field would erase the last name. */}
      <Loaded from={snapshot} what="profile details">
        {({ user, practice }) => (
          <SettingsSection>
            <PhotoRow
              name={`${user.first_name} ${user.last_name}`.trim() || session.user_name || session.user_email}
              url={user.avatar_url}
              onChanged={(url) => changeUser({ avatar_url: url })}
              onUnknown={snapshot.reload}
            />
            <NameRows first={user.first_name} last={user.last_name} onSaved={changeUser} />
            <SettingsRow
              label="Email"
              description="You sign in with it."
              value={email}
              control={<LinkButton onClick={() => setChangingEmail(true)}>Change</LinkButton>}
            />
            <MobileRow />
            <SettingsRow
              label="Role"
              description="Set by the practice owner."
              value={roleLabel(practice.role ?? session.practice_role ?? 'member')}
            />
          </SettingsSection>
        )}
      </Loaded>
      <DeleteAccountCard session={session} owner={owner} practiceName={practiceName} />
      {changingEmail && <EmailModal current={email} onClose={() => setChangingEmail(false)} />}
    </SectionLayout>
  )
}
