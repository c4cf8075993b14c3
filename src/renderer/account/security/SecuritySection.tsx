/*
 * Lays out the security tab according to the admin flag. Admins get the waiting requests and
 * two-step states beside the activity list; others get the requests they may answer and a row that
 * says who sees the rest. TwoStepCard and ActivityCard mount for admins alone, so nobody else
 * starts their loads.
 */
import { Column, Columns, SectionLayout } from '#renderer/account/settings/SectionLayout.tsx'
import type { SectionProps } from '#renderer/frame/shell/feature.ts'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

import { ActivityCard } from './ActivityCard.tsx'
import { TwoStepCard } from './TwoStepCard.tsx'
import { WaitingCard } from './WaitingCard.tsx'

export const SecuritySection = ({ admin }: SectionProps) => (
  <SectionLayout title="Security" sub="Who can get in, and what happened." wide={admin}>
    {admin ? (
      <Columns>
        <Column>
          <WaitingCard admin />
          <TwoStepCard />
        </Column>
        <Column>
          <ActivityCard />
        </Column>
      </Columns>
    ) : (
      <>
        <WaitingCard admin={false} />
        <SettingsSection>
          <SettingsRow
            label="Practice security"
            description="Owners and admins see who has two-step sign-in and what changed. Your own sign-in is in Sign-in and devices."
          />
        </SettingsSection>
      </>
    )}
  </SectionLayout>
)
