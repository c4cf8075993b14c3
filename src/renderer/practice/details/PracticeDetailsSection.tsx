/*
 * Lays out the practice details, as an editable page for admins and a short read-only one for
 * other members. The admin page loads the settings snapshot, the business details and the open
 * hours once and hands each to the parts that show it, so a change made in one part reaches the
 * others. Whether the brand is registered decides between the identity form and the registered
 * view. The focus word picks the part to scroll to.
 */
import { CardLabel, Column, Columns, SectionLayout } from '#renderer/account/settings/SectionLayout.tsx'
import { useSaved } from '#renderer/account/settings/useSaved.ts'
import { useSettingsSnapshot } from '#renderer/data/practice/useSettingsSnapshot.ts'
import { StaleNote } from '#renderer/data/reading/Loaded.tsx'
import type { SectionProps } from '#renderer/frame/shell/feature.ts'
import { useBusinessDetails } from '#renderer/practice/useBusinessDetails.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'
import { StatusTag } from '#ui/StatusTag.tsx'

import { FormLinkRow } from './FormLinkRow.tsx'
import { IdentityForm } from './IdentityForm.tsx'
import { registrationStatus } from './identityWords.ts'
import { MailingAddressBlock } from './MailingAddressBlock.tsx'
import { OpenHoursCard } from './OpenHoursCard.tsx'

import './practiceDetails.css'
import { PracticeTypeRow } from './PracticeTypeRow.tsx'
import { RegisteredIdentity } from './RegisteredIdentity.tsx'
import { TimeZoneRow } from './TimeZoneRow.tsx'
import { useOpenHours } from './useOpenHours.ts'
import { useScrollTo } from './useScrollTo.ts'
import { WebsiteRow } from './WebsiteRow.tsx'

/**
 * Shared by both pages, so the heading doesn't depend on the role.
 */
const HEAD = { title: 'Practice details', sub: 'Where you are, when you are open, and who you are on paper.' }

/**
 * The choice is made between two components and not inside one, so each can call its own hooks. A
 * member's page doesn't start the loads for the snapshot and the hours.
 */
export const PracticeDetailsSection = ({ admin, focusWord }: SectionProps) =>
  admin ? <PracticeDetails focus={focusWord} /> : <MemberPracticeDetails />

/**
 * The type row gets the whole load and deals with its states itself. The registration row waits
 * for data, so no status shows before one is known.
 */
function MemberPracticeDetails() {
  const business = useBusinessDetails()
  return (
    <SectionLayout {...HEAD}>
      <SettingsSection>
        <PracticeTypeRow from={business} editable={false} />
        {business.data && <SettingsRow label="Texting registration" value={registrationStatus(business.data).label} />}
      </SettingsSection>
      <p>Only the practice owner or an admin can change these.</p>
    </SectionLayout>
  )
}

function PracticeDetails({ focus }: { focus: string | null }) {
  // Shared by the identity form and the mailing address, so both report a save in the same way.
  const saved = useSaved()
  const snapshot = useSettingsSnapshot()
  const business = useBusinessDetails()
  // Held here because the time zone row and the hours card both work on it; a hook call in each
  // would give them separate states. The zone is undefined until the snapshot has loaded.
  const hours = useOpenHours(snapshot.data?.practice.timezone)
  // Waits for the business details, because the content around the heading changes once they
  // arrive.
  const texting = useScrollTo<HTMLDivElement>(focus === 'texting', !business.loading)
  // Undefined until loaded. Neither the form nor the registered view is mounted then, so the form
  // doesn't start from an empty record.
  const details = business.data
  // Worked out even without details, but the tag that shows it waits for them.
  const status = registrationStatus(details)

  return (
    <SectionLayout {...HEAD} wide>
      <StaleNote from={snapshot} what="practice details" />
      <Columns>
        <Column>
          <CardLabel>Practice</CardLabel>
          <SettingsSection>
            <PracticeTypeRow from={business} editable />
            <TimeZoneRow snapshot={snapshot} hours={hours} />
            <WebsiteRow from={business} />
            <FormLinkRow snapshot={snapshot} />
          </SettingsSection>
          <div ref={texting} className="kivo-practice-details__registration">
            <CardLabel>Texting registration</CardLabel>
            {details && <StatusTag tone={status.tone}>{status.label}</StatusTag>}
          </div>
          {business.failed && (
            <ErrorLine>
              Your business details couldn’t be loaded. Try again later.{' '}
              <LinkButton onClick={() => void business.reload()}>Try again</LinkButton>
            </ErrorLine>
          )}
          {details?.brand_registered && <RegisteredIdentity details={details} />}
          {details && !details.brand_registered && (
            <IdentityForm
              details={details}
              onSaved={(changes) => {
                // Merged at once, so the form has the new values to show while the reload runs.
                // Its own edits are already gone by then, and without this the old values would
                // come back for a moment.
                business.set((current) => ({ ...current, ...changes }))
                // The service hands back only the end of an EIN.
                void business.reload()
                saved()
              }}
            />
          )}
          <MailingAddressBlock focus={focus === 'mailing_address'} onSaved={saved} />
        </Column>
        <Column>
          <OpenHoursCard hours={hours} focus={focus === 'hours'} />
        </Column>
      </Columns>
    </SectionLayout>
  )
}
