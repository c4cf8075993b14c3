/*
 * Lays out the Data and BAA settings in two columns: export and retention on one side, agreements,
 * closing, app settings and support on the other. The subprocessor list isn't a page of its own
 * but replaces the section while listOpen is true. Each dialog is mounted by the card that opens
 * it and lives as long as that card's flag is set, so it starts with fresh state on each opening.
 * The closing card is rendered for the owner alone.
 */
import { useState } from 'react'

import { ClosePracticeCard } from '#renderer/account/closing/ClosePracticeCard.tsx'
import { CardBody, Column, Columns, RowEnd, SectionLayout } from '#renderer/account/settings/SectionLayout.tsx'
import { useOpenLink } from '#renderer/data/kept/useOpenLink.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { ContactSupportModal } from '#renderer/frame/help/ContactSupportModal.tsx'
import { supportMail } from '#renderer/frame/help/supportMail.ts'
import { SupportRows } from '#renderer/frame/help/SupportRows.tsx'
import type { SectionProps } from '#renderer/frame/shell/feature.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

import { AppCard } from './AppCard.tsx'
import { BaaCard } from './BaaCard.tsx'
import { retentionText } from './dataWords.ts'
import { EraseModal } from './EraseModal.tsx'
import { SubprocessorsView } from './SubprocessorsView.tsx'

/**
 * These two addresses stand in while the legal status is unread, or when it carries no address for
 * the document.
 */
const TERMS_URL = `${kivoConfig.siteUrl}/terms`
const PRIVACY_URL = `${kivoConfig.siteUrl}/privacy`

export function DataSection({ owner, practiceName, lines }: SectionProps) {
  // While this is true the cards are unmounted, so their open dialogs and other local state are
  // gone when the person comes back.
  const [listOpen, setListOpen] = useState(false)
  const openLink = useOpenLink()
  // Undefined until loaded. The section doesn't wait for it: links use the fallback addresses and
  // the BAA card gets a null version.
  const legal = useLoad({ key: ['account', 'legal'], load: () => window.kivo.legal.status() }).data?.current
  // Has to come after the hooks above, since React needs the same hooks in the same order on each
  // render.
  if (listOpen) return <SubprocessorsView onBack={() => setListOpen(false)} />
  // The document links use || and not ??, so an empty address falls back too. ClosePracticeCard
  // reads openCloseOnArrival when it mounts here, which is how the owner's route from account
  // deletion ends in an open dialog.
  return (
    <SectionLayout
      title="Data and BAA"
      sub="Your agreement with Kivo, how long data is kept, and taking it with you."
      wide
    >
      <Columns>
        <Column>
          <ExportCard practiceName={practiceName} />
          <RetentionCard />
        </Column>
        <Column>
          <BaaCard currentVersion={legal?.baa?.version ?? null} onOpenSubprocessors={() => setListOpen(true)} />
          <SettingsSection title="Legal">
            <SettingsRow label="Terms of Service" onClick={() => openLink(legal?.terms?.url || TERMS_URL)} />
            <SettingsRow label="Privacy Policy" onClick={() => openLink(legal?.privacy?.url || PRIVACY_URL)} />
          </SettingsSection>
          {owner && <ClosePracticeCard practiceName={practiceName} lines={lines} />}
          <AppCard />
          <SupportCard />
        </Column>
      </Columns>
    </SectionLayout>
  )
}

/**
 * Makes no file itself: the button opens a support mail with the practice name in it, so that the
 * request can be matched to a practice.
 */
function ExportCard({ practiceName }: Pick<SectionProps, 'practiceName'>) {
  const openLink = useOpenLink()
  return (
    <SettingsSection
      title="Export everything"
      description="One file with all of your practice data, protected with a password. The app can’t make it yet, so ask us for it."
    >
      <CardBody>
        <p>
          It holds forms and their files, contacts, calls, voicemails and recordings, texts and chats, appointments and
          your activity history.
        </p>
        <RowEnd>
          <ActionButton onClick={() => openLink(supportMail(`Export for ${practiceName}`))}>
            Ask for an export
          </ActionButton>
        </RowEnd>
      </CardBody>
    </SettingsSection>
  )
}

/**
 * Puts the two places where data is kept side by side: this computer, where it stays until erased,
 * and the servers, where the number of days comes from the service.
 */
function RetentionCard() {
  const [erasing, setErasing] = useState(false)
  const days = useLoad({ key: ['account', 'retention'], load: () => window.kivo.practiceSecurity.retentionDays() })
  // When there is no text for the loaded value, the server row is left out instead of showing an
  // empty period.
  const onServers = retentionText(days.data)
  return (
    <SettingsSection title="How long data is kept" description="Set by Kivo for every practice.">
      <SettingsRow label="This computer" value="Until you erase it" />
      {onServers && <SettingsRow label="Waiting on Kivo’s servers, encrypted" value={onServers} />}
      <SettingsRow
        label={
          <LinkButton tone="urgent" onClick={() => setErasing(true)}>
            Erase Kivo data on this computer…
          </LinkButton>
        }
      />
      {erasing && <EraseModal onClose={() => setErasing(false)} />}
    </SettingsSection>
  )
}

/**
 * SupportRows asks for the message dialog through onWrite; this card holds the flag and mounts the
 * dialog.
 */
function SupportCard() {
  const [writing, setWriting] = useState(false)
  return (
    <SettingsSection title="Get help" description="Email a person at Kivo.">
      <SupportRows onWrite={() => setWriting(true)} />
      {writing && <ContactSupportModal onClose={() => setWriting(false)} />}
    </SettingsSection>
  )
}
