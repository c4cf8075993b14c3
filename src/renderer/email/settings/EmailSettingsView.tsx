/*
 * Draws the page that emailPage worked out; most parts appear simply because their field is
 * present. A page with rows gets a panel on top and the list of settings, while one without them
 * gets a centred sentence with its buttons. A click passes the action stored with the button or
 * row to onAction, unread.
 */
import { SectionLayout } from '#renderer/account/settings/SectionLayout.tsx'

import './emailSettings.css'
import { ActionButton } from '#ui/ActionButton.tsx'
import { cx } from '#ui/cx.ts'
import { AlertTriangleIcon, GlobeCheckIcon, MailIcon, PauseIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

import { EMAIL_COPY as COPY, SUB } from './emailCopy.ts'
import type { EmailPage, EmailPageAction } from './emailPage.ts'

/**
 * Both tables are indexed with the names in the badge type of EmailPage, so a new icon or tone
 * there needs an entry here to compile.
 */
const BADGE_ICON = { mail: MailIcon, 'globe-check': GlobeCheckIcon, alert: AlertTriangleIcon, pause: PauseIcon }
const BADGE_CLASS = {
  neutral: 'kivo-email-settings__badge--neutral',
  attention: 'kivo-email-settings__badge--attention',
  success: 'kivo-email-settings__badge--success',
}

export interface EmailSettingsViewProps {
  page: EmailPage
  onAction: (action: EmailPageAction) => void
}

export function EmailSettingsView({ page, onAction }: EmailSettingsViewProps) {
  const { kind, rows, month } = page
  // Where e-mail is off, not even the heading is drawn.
  if (kind === 'off') return null
  // While loading, the heading is already there with a status line below it. Links in the rows get
  // a label such as "Change: Name clients see", since several rows share the same short text. A
  // month that is null, undefined or empty leaves its section out.
  return (
    <SectionLayout title="Email" sub={SUB}>
      {kind === 'loading' && <p role="status">{COPY.loading}</p>}
      {kind !== 'loading' && (
        <div className="kivo-email-settings" data-state={kind} data-read-only={page.readOnly}>
          {rows ? <Top page={page} onAction={onAction} /> : <Centred page={page} onAction={onAction} />}
          {rows && (
            <SettingsSection title="Settings">
              {rows.map(({ key, label, value, action }) => (
                <SettingsRow
                  key={key}
                  label={label}
                  value={value}
                  control={
                    action && (
                      <LinkButton label={`${action.label}: ${label}`} onClick={() => onAction(action.to)}>
                        {action.label}
                      </LinkButton>
                    )
                  }
                />
              ))}
            </SettingsSection>
          )}
          {month && (
            <SettingsSection title="This month">
              <p className="kivo-email-settings__month">{month}</p>
            </SettingsSection>
          )}
        </div>
      )}
    </SectionLayout>
  )
}

/**
 * Hidden from screen readers, because the words next to it carry the message.
 */
function Badge({ badge }: { badge: EmailPage['badge'] }) {
  if (!badge) return null
  // The capital letter matters: JSX would take a lower-case name for an HTML element.
  const Icon = BADGE_ICON[badge.icon]
  return (
    <span className={cx('kivo-email-settings__badge', BADGE_CLASS[badge.tone])} aria-hidden>
      <Icon size={22} />
    </span>
  )
}

/**
 * The second button depends on the first: a page with only a secondary would show neither.
 */
function Buttons({ page: { primary, secondary }, onAction }: EmailSettingsViewProps) {
  if (!primary) return null
  return (
    <div className="kivo-email-settings__buttons">
      <ActionButton look="filled" onClick={() => onAction(primary.to)}>
        {primary.label}
      </ActionButton>
      {secondary && <ActionButton onClick={() => onAction(secondary.to)}>{secondary.label}</ActionButton>}
    </div>
  )
}

/**
 * The lead is optional in the type, but emailPage sets one for each page without rows that gets
 * this far.
 */
const Centred = ({ page, onAction }: EmailSettingsViewProps) => (
  <div className="kivo-email-settings__centred">
    <Badge badge={page.badge} />
    <p>{page.lead}</p>
    <Buttons page={page} onAction={onAction} />
  </div>
)

function Top({ page, onAction }: EmailSettingsViewProps) {
  const { kind, status, attention, addressCard } = page
  // A badge alone isn't worth a panel. That happens when e-mail runs without a domain and the
  // address is null.
  if (!status && !attention && !addressCard) return null
  // Only the pause is announced as a status. It also drops the sentence about replies, as nothing
  // goes out during a pause.
  return (
    <SettingsSection>
      <div className="kivo-email-settings__top">
        <Badge badge={page.badge} />
        <div className="kivo-email-settings__words">
          {addressCard && (
            <p>
              <b>{addressCard.address}</b> {addressCard.label}
            </p>
          )}
          {status && (
            <p data-tone={status.tone} role={kind === 'paused_by_kivo' ? 'status' : undefined}>
              {status.text}
            </p>
          )}
          {attention && (
            <>
              <p>
                <b>{COPY.attention}</b>
              </p>
              <p>{attention.missing}</p>
              <p>{attention.fallback}</p>
            </>
          )}
          {kind !== 'paused_by_kivo' && <p>{COPY.replies}</p>}
          <Buttons page={page} onAction={onAction} />
        </div>
      </div>
    </SettingsSection>
  )
}
