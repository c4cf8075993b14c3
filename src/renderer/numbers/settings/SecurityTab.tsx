/*
 * Shows how the account is protected: the state of two-factor authentication, the recovery code,
 * the devices, and notes on encryption and HIPAA. The two-factor state is read from the shared
 * settings snapshot and the BAA status from the session. Nothing is changed here directly: the
 * two-factor button leads to a portal, and the recovery code and devices have components of their
 * own.
 */
import './securityTab.css'
import { Button } from 'antd'

import { DeviceList } from '#renderer/account/devices/DeviceList.tsx'
import { useTwoStepPortal } from '#renderer/account/devices/useTwoStepPortal.ts'
import { CardBody } from '#renderer/account/settings/SectionLayout.tsx'
import { useSettingsSnapshot } from '#renderer/data/practice/useSettingsSnapshot.ts'
import { RecoveryCodeRow } from '#renderer/frame/recovery/RecoveryCodeRow.tsx'
import type { SessionContext } from '#shared/account/session.ts'
import { Banner } from '#ui/Banner.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'
import { StatusTag } from '#ui/StatusTag.tsx'
import { useToast } from '#ui/useToast.ts'

/**
 * An 'active' BAA gets the calm tag. Another status is shown as it stands with the attention tone,
 * and an empty or absent one reads "Not signed".
 */
export function SecurityTab({ session: { baa_status: baa } }: { session: SessionContext }) {
  // Undefined until the snapshot has loaded. The page is still shown in full then, only without
  // the two-factor tag.
  const security = useSettingsSnapshot().data?.security
  const openPortal = useTwoStepPortal()
  // Only for the recovery code row, which reports a save but leaves it to this page to tell the
  // person.
  const toast = useToast()
  // Compared with false on purpose: while the state is unknown, mfa_enabled reads as undefined,
  // and a plain negation would urge people to set up what they may already have.
  const missing = security?.mfa_enabled === false
  // Three states follow from this. Known and off: "Not set up" with a primary "Set up" button.
  // Known and on: the method and "Manage"; a method other than 'passkey' is named as an
  // authenticator app. Unknown: no tag, "Manage", and the general description, which is also the
  // one shown when it is off.
  return (
    <div className="kivo-security-tab">
      <SettingsSection>
        <SettingsRow
          label={
            <>
              Two-factor authentication{' '}
              {security && (
                <StatusTag tone={missing ? 'attention' : 'tint'}>
                  {missing
                    ? 'Not set up'
                    : `Enabled · ${security.mfa_method === 'passkey' ? 'passkey' : 'authenticator app'}`}
                </StatusTag>
              )}
            </>
          }
          description={
            security?.mfa_enabled
              ? 'Managed with your Kivo account. Add a new device or remove old ones there.'
              : 'Asks for a second step, so that a password alone doesn’t open patient information.'
          }
          control={
            <Button size="small" type={missing ? 'primary' : 'default'} onClick={openPortal}>
              {missing ? 'Set up' : 'Manage'}
            </Button>
          }
        />
        <RecoveryCodeRow onSaved={() => toast.success('Saved')} />
      </SettingsSection>
      <DeviceList />
      <SettingsSection
        title="Encrypted with your practice’s keys"
        description="Messages, voicemails and recordings are kept locked with your practice’s keys."
      >
        <CardBody>
          <Banner>
            <strong>Your password is your encryption key.</strong> If you forget it and have no recovery code, encrypted
            data cannot be recovered. We recommend using a password manager.
          </Banner>
        </CardBody>
      </SettingsSection>
      <SettingsSection title="HIPAA">
        <CardBody>
          <dl className="kivo-security-tab__facts">
            <dt>BAA Status</dt>
            <dd>
              <StatusTag tone={baa === 'active' ? 'tint' : 'attention'}>
                {baa === 'active' ? 'Active' : baa || 'Not signed'}
              </StatusTag>
            </dd>
            <dt>Calls and texts</dt>
            <dd>
              Go over the phone network like any phone line. Use secure chat for private conversations with clients.
            </dd>
            <dt>Data storage</dt>
            <dd>Stored encrypted with your practice’s keys.</dd>
          </dl>
        </CardBody>
      </SettingsSection>
    </div>
  )
}
