/*
 * Sets up how a line reaches a calendar: by signing in at Google or Microsoft, through two webhook
 * addresses, or with just a booking link. Most edits live in the dialog's state until it is saved.
 * Signing in is different: it happens in the browser, the service stores the result, and this code
 * polls the line's record until a new token turns up, then copies that connection into the state.
 * Saving therefore reads the record again and lays only the dialog's own fields over it, so a
 * connection that has changed meanwhile isn't overwritten by an older copy.
 */
import './calendar.css'
import { Button, Input } from 'antd'
import { useState } from 'react'

import { useOpenLink } from '#renderer/data/kept/useOpenLink.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { beforeSending } from '#renderer/data/reading/failure.ts'
import { changeNewest } from '#renderer/data/saving/changeNewest.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { Box, ControlRow, MasterSwitch } from '#renderer/lineDialogs/FormParts.tsx'
import { LineDialog, type LineModalProps } from '#renderer/lineDialogs/LineDialog.tsx'
import { Tiles } from '#renderer/numbers/Tiles.tsx'
import { webLink } from '#shared/values/links.ts'
import { oneOf, recordOf, textOf } from '#shared/values/read.ts'
import { Banner } from '#ui/Banner.tsx'
import { Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { CheckIcon, ExternalLinkIcon, LinkIcon } from '#ui/icons/icons.ts'
import { useMounted } from '#ui/useMounted.ts'
import { usePolling } from '#ui/usePolling.ts'
import { useToast } from '#ui/useToast.ts'

/**
 * The single source for the tiles, for the `Provider` type and for the check on stored values; an
 * entry added here reaches all three.
 */
const PROVIDERS = [
  { value: 'google', label: 'Google Calendar', description: 'For practices using Google Workspace or Gmail' },
  { value: 'microsoft', label: 'Microsoft Outlook', description: 'For practices using Microsoft 365' },
  { value: 'webhook', label: 'Custom / Other', description: 'Acuity, Jane App, or any tool with an API' },
  { value: 'none', label: 'No Calendar', description: 'Just include a booking link in follow-up texts' },
] as const
type Provider = (typeof PROVIDERS)[number]['value']
/**
 * The providers with a browser sign-in. Each value is also the name of the field in the record
 * that holds its connection.
 */
type SignInProvider = 'google' | 'microsoft'
const SIGN_IN_NAMES = { google: 'Google', microsoft: 'Microsoft' }

/**
 * `field` is the key in the webhook record, so both inputs can share one `change`.
 */
const WEBHOOK_FIELDS = [
  {
    field: 'availability_url',
    label: 'Availability endpoint (returns open time slots)',
    placeholder: 'https://yourtool.example/api/availability',
  },
  {
    field: 'booking_url',
    label: 'Booking endpoint (creates an appointment)',
    placeholder: 'https://yourtool.example/api/book',
  },
] as const

const POLL_MS = 3000
/**
 * Two minutes to finish signing in; at 3 seconds between looks, that is room for about 40 of them.
 */
const CONNECT_LIMIT_MS = 120_000

/**
 * Open to further keys because the stored record is carried through whole, including parts that
 * this dialog doesn't edit.
 */
interface CalendarConfig extends Record<string, unknown> {
  provider: Provider
  enabled: boolean
  /** The connections, as the service keeps them. Null once they are to be removed. */
  google?: unknown
  microsoft?: unknown
}

async function readConfig(lineId: string): Promise<CalendarConfig> {
  const stored = recordOf(await window.kivo.lines.getCalendarConfig(lineId))
  const provider = oneOf(
    PROVIDERS.map(({ value }) => value),
    stored.provider,
  )
  // The stored fields come first, so the two checked ones win. An unknown or absent provider
  // becomes 'none', and only a real `true` counts as enabled.
  return { ...stored, provider: provider ?? 'none', enabled: stored.enabled === true }
}

/** Lays the dialog's own fields over the record as it is now, since the service renews the connections in it. */
async function saveConfig(lineId: string, config: CalendarConfig): Promise<unknown> {
  // Just these four are taken from the dialog's copy. The connections in it aren't sent, as they
  // may have been renewed since.
  const { provider, enabled, webhook, scheduling_link } = config
  const { lines } = window.kivo
  const sent = await changeNewest(
    () => lines.getCalendarConfig(lineId),
    (stored) => {
      // Suppose the dialog was opened with token A and the service now holds token B: the spread
      // keeps B, because `google` and `microsoft` aren't among the fields laid on top.
      const fields = Object.entries({ ...recordOf(stored), provider, enabled, webhook, scheduling_link })
      // A field that is null in the dialog's config is left out, which is how "Disconnect" reaches
      // the service: `google` may still be in the stored record, but `config.google` is null.
      // Undefined fields, such as a booking link that was never set, are left out as well.
      return Object.fromEntries(fields.filter(([name, value]) => value !== undefined && config[name] !== null))
    },
  )
  return lines.updateCalendarConfig(lineId, sent)
}

/** Empty without a connection. */
const tokenIn = (config: CalendarConfig, provider: SignInProvider) => textOf(recordOf(config[provider]).access_token)

/**
 * The booking link is checked only while scheduling is on and the field has text, so an unfinished
 * link can't block someone from turning the feature off.
 */
export function CalendarConfigModal(props: LineModalProps) {
  const { id } = props.line
  return (
    <LineDialog
      {...props}
      title="Calendar Integration"
      savedText="Calendar settings saved"
      read={() => readConfig(id)}
      write={(config) => saveConfig(id, config)}
      refusalOf={({ enabled, scheduling_link: link }) =>
        enabled && link && !webLink(link, { dotted: true })
          ? 'The booking link must be a public https:// address.'
          : null
      }
    >
      {(config, change) => <CalendarFields lineId={id} config={config} change={change} />}
    </LineDialog>
  )
}

interface CalendarFieldsProps {
  lineId: string
  config: CalendarConfig
  change: (fields: Partial<CalendarConfig>) => void
}

function CalendarFields({ lineId, config, change }: CalendarFieldsProps) {
  const openLink = useOpenLink()
  // Called here rather than beside the "Connect" button, so that waiting goes on when the person
  // picks another tile or turns the switch off in the meantime.
  const connection = useConnection(lineId, change)
  const { provider } = config
  const bookingLink = 'Booking link (for follow-up SMS)'
  return (
    <>
      <MasterSwitch
        title="Calendar Scheduling"
        note="AI can check availability and book appointments during calls"
        checked={config.enabled}
        onChange={(enabled) => change({ enabled })}
      />
      {config.enabled && (
        <>
          <Labelled label="Provider">
            <Tiles
              aria-label="Provider"
              columns={1}
              tiles={PROVIDERS.map((one) => ({
                ...one,
                extra: one.value === provider && <CheckIcon className="kivo-calendar__check" size={16} />,
              }))}
              value={provider}
              onChange={(chosen) => change({ provider: chosen })}
            />
          </Labelled>
          {(provider === 'google' || provider === 'microsoft') &&
            (tokenIn(config, provider) ? (
              <Connected
                calendar={provider === 'google' ? textOf(recordOf(config.google).calendar_id) : ''}
                onDisconnect={() => change({ [provider]: null })}
              />
            ) : (
              <Box>
                <ControlRow
                  title={`Sign in with ${SIGN_IN_NAMES[provider]}`}
                  note="We only access your calendar — nothing else"
                >
                  <Button
                    type="primary"
                    icon={<ExternalLinkIcon size={14} />}
                    loading={connection.busy}
                    onClick={() => connection.start(provider)}
                  >
                    Connect
                  </Button>
                </ControlRow>
              </Box>
            ))}
          {provider === 'webhook' && (
            <Webhook webhook={recordOf(config.webhook)} onChange={(webhook) => change({ webhook })} />
          )}
          <Labelled label={bookingLink}>
            <Input
              aria-label={bookingLink}
              prefix={<LinkIcon size={14} />}
              placeholder={`${kivoConfig.formsUrl}/your-practice`}
              value={textOf(config.scheduling_link)}
              onChange={({ target }) => change({ scheduling_link: target.value })}
            />
            <Banner
              tone="info"
              action={
                <>
                  Learn more <ExternalLinkIcon size={12} />
                </>
              }
              onAction={() => openLink(`${kivoConfig.siteUrl}/solutions/kivo-forms`)}
            >
              <strong>Forms in Kivo</strong> include built-in online scheduling — create booking pages, intake forms,
              and appointment requests your clients can fill out.
            </Banner>
          </Labelled>
        </>
      )}
    </>
  )
}

/**
 * Stands in place of the sign-in row once the config holds a token. "Disconnect" only sets the
 * provider's field to null in the dialog; the service learns of it at the save. The note is empty
 * for Microsoft, whose calendar id isn't read.
 */
const Connected = ({ calendar, onDisconnect }: { calendar: string; onDisconnect: () => void }) => (
  <Box on>
    <ControlRow
      title={
        <>
          <CheckIcon size={14} /> Connected
        </>
      }
      note={calendar && `Calendar: ${calendar}`}
    >
      <Button danger size="small" onClick={onDisconnect}>
        Disconnect
      </Button>
    </ControlRow>
  </Box>
)

/**
 * The person signs in at the provider, in their browser, and the service stores the connection; the line's record is the
 * only place that tells. Looking ends with the dialog, and takes over that provider's connection alone.
 */
function useConnection(lineId: string, change: CalendarFieldsProps['change']) {
  const toast = useToast()
  const isMounted = useMounted()
  // Null when no sign-in is awaited. `before` is the token that was stored at the start, and
  // `until` the time in milliseconds at which looking stops.
  const [waiting, setWaiting] = useState<{ provider: SignInProvider; before: string; until: number } | null>(null)

  const start = useAction(
    async (provider: SignInProvider) => {
      // A connection that was removed here is still stored until the dialog is saved, and isn't the new one.
      const before = tokenIn(await beforeSending(readConfig(lineId)), provider)
      const url = await window.kivo.lines.calendarConnectUrl(lineId, provider)
      // Whoever has closed the dialog, or locked Kivo, no longer expects a page in the browser.
      if (!isMounted()) return null
      // Replaces the technical error with words for the person, and keeps the original as the
      // cause.
      await window.kivo.system.openExternal(url).catch((error: unknown) => {
        throw new Error('Couldn’t open sign-in.', { cause: error })
      })
      // An empty string is a proper result here: it means that there was no connection before.
      return before
    },
    {
      failure: 'Couldn’t start sign-in.',
      onDone(before, provider) {
        // Compares with null on purpose. A plain truthiness check would also stop at the empty
        // string, and a first connection would never be waited for.
        if (before === null) return
        toast.info('Complete sign-in in your browser.')
        // The limit runs from the opened page, not from the press of the button. A new start
        // replaces whatever was being waited for.
        setWaiting({ provider, before, until: Date.now() + CONNECT_LIMIT_MS })
      },
    },
  )

  usePolling(
    async () => {
      if (!waiting) return
      // Gives up without a message; "Connect" is still there for another try.
      if (Date.now() > waiting.until) return setWaiting(null)
      const stored = await readConfig(lineId)
      // Keeps waiting while the token is empty or still the old one. With `before` 'A', the looks
      // may find 'A', 'A', then 'B', and only 'B' counts as the new connection. With `before`
      // empty, the first token found does.
      if (['', waiting.before].includes(tokenIn(stored, waiting.provider))) return
      setWaiting(null)
      // Uses the provider that was waited for, not the tile chosen now, and leaves the person's
      // other unsaved edits alone.
      change({ [waiting.provider]: stored[waiting.provider] })
      toast.success('Calendar connected!')
    },
    POLL_MS,
    waiting !== null,
  )

  // `busy` covers only the opening of the sign-in page, not the wait for it, so the person can
  // press "Connect" again if they closed the page.
  return { start: start.run, busy: start.busy }
}

interface WebhookProps {
  webhook: Record<string, unknown>
  onChange: (webhook: Record<string, unknown>) => void
}

function Webhook({ webhook, onChange }: WebhookProps) {
  // Later spreads win: blanks first, then what is there, then the new text. Typing a booking
  // address into an empty record gives { availability_url: '', booking_url: 'h' } after the first
  // letter, so both addresses exist as text after any edit. The access key has no blank and
  // appears only once typed.
  const change = (fields: Record<string, string>) =>
    onChange({ availability_url: '', booking_url: '', ...webhook, ...fields })
  return (
    <Box>
      <Hint>Your scheduling tool's support team can provide these URLs.</Hint>
      {WEBHOOK_FIELDS.map(({ field, label, placeholder }) => (
        <Labelled key={field} label={label}>
          <Input
            aria-label={label}
            prefix={<LinkIcon size={14} />}
            placeholder={placeholder}
            value={textOf(webhook[field])}
            onChange={({ target }) => change({ [field]: target.value })}
          />
        </Labelled>
      ))}
      <Labelled label="Access key (if required)">
        <Input.Password
          aria-label="Access key (if required)"
          autoComplete="off"
          value={textOf(webhook.api_key)}
          onChange={({ target }) => change({ api_key: target.value })}
        />
      </Labelled>
    </Box>
  )
}
