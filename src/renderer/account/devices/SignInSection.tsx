/*
 * Builds the settings page for signing in: password, two-step sign-in, recovery code, devices and
 * the lock after time away. The settings snapshot is loaded once and handed to both StaleNote and
 * the two-step row, so they speak of the same read. The lock row reads the preferences by itself,
 * and DeviceList loads its own data. The password dialog is mounted just while it is open, so the
 * typed passwords go away with it.
 */
import { Select } from 'antd'
import { useState } from 'react'

import { RowEnd, SectionLayout } from '#renderer/account/settings/SectionLayout.tsx'
import { UnreadRow } from '#renderer/account/settings/UnreadRow.tsx'
import { usePrefs } from '#renderer/account/settings/usePrefs.ts'
import { useSaved } from '#renderer/account/settings/useSaved.ts'
import { useSettingsSnapshot } from '#renderer/data/practice/useSettingsSnapshot.ts'
import { StaleNote } from '#renderer/data/reading/Loaded.tsx'
import { RecoveryCodeRow } from '#renderer/frame/recovery/RecoveryCodeRow.tsx'
import { LOCK_MINUTES_OPTIONS } from '#shared/account/computerPrefs.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ExternalLinkIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'
import { StatusTag } from '#ui/StatusTag.tsx'

import { DeviceList } from './DeviceList.tsx'
import { PasswordModal } from './PasswordModal.tsx'
import { useTwoStepPortal } from './useTwoStepPortal.ts'

export function SignInSection() {
  const saved = useSaved()
  const snapshot = useSettingsSnapshot()
  const [changingPassword, setChangingPassword] = useState(false)
  return (
    <SectionLayout title="Sign-in and devices" sub="How you sign in, and where you are signed in.">
      <StaleNote from={snapshot} what="sign-in settings" />
      <SettingsSection>
        <SettingsRow
          label="Password"
          description="It also unlocks your messages. A password manager helps."
          control={<LinkButton onClick={() => setChangingPassword(true)}>Change</LinkButton>}
        />
        <TwoStepRow snapshot={snapshot} />
        <RecoveryCodeRow onSaved={saved} />
      </SettingsSection>
      <DeviceList />
      <SettingsSection>
        <LockRow />
      </SettingsSection>
      {changingPassword && (
        <PasswordModal
          onClose={() => setChangingPassword(false)}
          onDone={() => {
            // Closing the dialog by onClose skips the saved note; it follows a finished change
            // alone.
            setChangingPassword(false)
            saved()
          }}
        />
      )}
    </SectionLayout>
  )
}

/**
 * This row shows the state but doesn't change it: setting up and managing both go through
 * openPortal. The hook stands before the early return, because hooks must run in the same order on
 * each render.
 */
function TwoStepRow({ snapshot }: { snapshot: ReturnType<typeof useSettingsSnapshot> }) {
  const label = 'Two-step sign-in'
  const openPortal = useTwoStepPortal()
  if (!snapshot.data) return <UnreadRow label={label} from={snapshot} />
  // The method counts only while two-step sign-in is enabled. Each method other than “passkey”
  // then reads as “Authenticator app”, so a further kind would need a case of its own.
  const { mfa_enabled: enabled, mfa_method: method } = snapshot.data.security

  return (
    <SettingsRow
      label={label}
      description={!enabled ? 'Not set up' : method === 'passkey' ? 'Passkey' : 'Authenticator app'}
      control={
        <RowEnd>
          {enabled && <StatusTag tone="tint">On</StatusTag>}
          <ActionButton onClick={openPortal}>
            {enabled ? 'Manage' : 'Set up'}
            <ExternalLinkIcon size={14} />
          </ActionButton>
        </RowEnd>
      }
    />
  )
}

/**
 * 60 is the one value worded in hours: 15 would give “After 15 minutes”, and 120 would give “After
 * 120 minutes”.
 */
const LOCK_CHOICES = LOCK_MINUTES_OPTIONS.map((value) => ({
  value,
  label: value === 60 ? 'After 1 hour' : `After ${value} minutes`,
}))

/**
 * A choice is saved at once, with no button to confirm it, and names just the field that changed.
 * Until the preferences are read, UnreadRow stands here, so the list doesn't show a value that
 * isn't the saved one.
 */
function LockRow() {
  const label = 'Lock Kivo on this computer'
  const [prefs, save, read] = usePrefs()
  if (!prefs) return <UnreadRow label={label} from={read} />
  return (
    <SettingsRow
      label={label}
      description="Asks for your password again after you have been away."
      control={
        <Select
          aria-label={label}
          options={LOCK_CHOICES}
          popupMatchSelectWidth={false}
          value={prefs.lock_minutes}
          onChange={(minutes) => save({ lock_minutes: minutes })}
        />
      }
    />
  )
}
