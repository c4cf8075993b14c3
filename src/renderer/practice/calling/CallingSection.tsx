/*
 * Lays out the calling and texting settings in two columns: quick replies in the first, the 911
 * address above the blocked numbers in the second. It keeps no state and passes `admin` on to the
 * cards, which load their own data.
 */
import { Column, Columns, SectionLayout } from '#renderer/account/settings/SectionLayout.tsx'
import type { SectionProps } from '#renderer/frame/shell/feature.ts'

import { BlockedCard } from './BlockedCard.tsx'
import { EmergencyCard } from './EmergencyCard.tsx'
import { QuickReplies } from './QuickReplies.tsx'

export const CallingSection = ({ admin }: SectionProps) => (
  <SectionLayout title="Calling and texting" sub="For every line. Each line has its own page in Phone › Lines." wide>
    <Columns>
      <Column>
        <QuickReplies admin={admin} />
      </Column>
      <Column>
        <EmergencyCard admin={admin} />
        <BlockedCard admin={admin} />
      </Column>
    </Columns>
  </SectionLayout>
)
