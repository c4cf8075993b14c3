/*
 * Lays out the help page: links to the articles and shortcuts, the ways to reach support, and a
 * side column on what the diagnostics include and on emergencies. The page itself keeps only
 * whether the support dialog is open; SupportRows asks for it through onWrite, and the dialog
 * closes itself through onClose.
 */
import './helpPage.css'
import { useState } from 'react'

import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { navigateTo } from '#renderer/frame/shell/navigation.ts'
import { EMERGENCY_COPY } from '#shared/calls/emergencyWording.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { Page } from '#ui/page/Page.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'
import { Toolbar } from '#ui/page/Toolbar.tsx'

import { ContactSupportModal } from './ContactSupportModal.tsx'
import { DIAGNOSTICS_INCLUDE, HELP_COPY } from './helpCopy.ts'
import { SupportRows } from './SupportRows.tsx'

export function HelpPage() {
  // The dialog is mounted only while this is true, so each opening reads the diagnostics afresh
  // and starts without an old "copied" note or error.
  const [writing, setWriting] = useState(false)
  // The failure is caught here because the click handler drops the promise; otherwise it would
  // surface as an unhandled rejection.
  const openArticles = () =>
    void window.kivo.system.openExternal(kivoConfig.helpUrl).catch(() => {
      // The address stands beside the link.
    })

  // Passing onWrite makes the "write" link open the dialog, where the diagnostics can be seen
  // first, instead of the mail application.
  return (
    <Page header={<Toolbar title={HELP_COPY.title} subtitle={HELP_COPY.sub} />}>
      <div className="kivo-help-page">
        <div className="kivo-help-page__cards">
          <SettingsSection title={HELP_COPY.answers} description={HELP_COPY.answersSub}>
            <SettingsRow
              label={HELP_COPY.articles}
              description={HELP_COPY.articlesSub}
              control={<LinkButton onClick={openArticles}>{HELP_COPY.open}</LinkButton>}
            />
            {/* The line-only build's settings have no list of them. */}
            {kivoConfig.practiceScope && (
              <SettingsRow
                label={HELP_COPY.shortcuts}
                description={HELP_COPY.shortcutsSub}
                control={
                  <LinkButton onClick={() => navigateTo('/settings?tab=shortcuts')}>{HELP_COPY.view}</LinkButton>
                }
              />
            )}
          </SettingsSection>
          <SettingsSection title={HELP_COPY.contact} description={HELP_COPY.contactSub}>
            <SupportRows onWrite={() => setWriting(true)} />
          </SettingsSection>
        </div>
        <aside className="kivo-text-quiet kivo-help-page__side">
          <h2 className="kivo-help-page__heading">{HELP_COPY.included}</h2>
          <p>{DIAGNOSTICS_INCLUDE}</p>
          <h2 className="kivo-help-page__heading">{HELP_COPY.emergency}</h2>
          <p>{EMERGENCY_COPY.helpEmergency.text}</p>
        </aside>
      </div>
      {writing && <ContactSupportModal onClose={() => setWriting(false)} />}
    </Page>
  )
}
