import { Input } from 'antd'

import { useOpenLink } from '#renderer/data/kept/useOpenLink.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { CopyButton } from '#renderer/data/saving/CopyButton.tsx'
import { navigateTo } from '#renderer/frame/shell/navigation.ts'
import { LoadNote } from '#renderer/schedule/grid/controls.tsx'
import { bookingSettingsIn, linkedCalendarId } from '#shared/schedule/bookingStep.ts'
import { idOf, recordOf, textOf, textOrNull } from '#shared/values/read.ts'
import { EyeIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { SettingsCard } from './SettingsCard.tsx'
import { VideoLinkField } from './VideoLinkField.tsx'

/** Such a page knows nothing of what is booked on the lines' calendars. */
async function hasOwnHours(formId: string): Promise<boolean> {
  if (!kivoConfig.practiceScope) return false
  const settings = bookingSettingsIn((await window.kivo.forms.getConfig(formId))?.form_spec)
  return settings !== null && linkedCalendarId(settings) === null
}

async function readBookingPages() {
  const links = (await window.kivo.lines.listSendableLinks()).map(recordOf)
  return Promise.all(
    links
      .filter(({ has_scheduling }) => has_scheduling === true)
      .map(async ({ id, name, url, kind, video_link }) => ({
        id: idOf(id) ?? '',
        name: textOf(name),
        url: textOf(url),
        isForm: kind === 'form',
        isOnItsOwn: kind === 'form' && (await hasOwnHours(textOf(id)).catch(() => false)),
        videoLink: textOrNull(video_link),
      })),
  )
}

interface BookingPagesProps {
  canManage: boolean
  /** Whether a line's calendar can be booked. */
  hasCalendar: boolean
}

export function BookingPages({ canManage, hasCalendar }: BookingPagesProps) {
  const pages = useLoad({ key: ['bookingSettings', 'pages'], load: readBookingPages, enabled: canManage })

  const openLink = useOpenLink()
  async function saveVideoLink(id: string, link: string | null) {
    const { video_link: videoLink } = await window.kivo.schedule.setPageVideoLink(id, link)
    pages.set((all) => all.map((page) => (page.id === id ? { ...page, videoLink } : page)))
  }

  // They are made in Forms, which the line-only build lacks.
  if (!kivoConfig.practiceScope && !pages.data?.length) return null
  return (
    <SettingsCard title="Your booking page">
      <LoadNote text={pages.failed ? 'Your booking pages couldn’t load.' : null} onRetry={() => void pages.reload()} />
      {!pages.loading && !pages.failed && !pages.data?.length && (
        <p>No booking page yet. Publish a form with a booking step in Forms, and its link shows here.</p>
      )}
      {pages.data?.map(({ id, name, url, isForm, isOnItsOwn, videoLink }, index) => (
        <div key={id} className="kivo-schedule__stack">
          <div className="kivo-schedule__field">
            <div className="kivo-schedule__between">
              <h3 className="kivo-schedule__label">{name}</h3>
              <LinkButton icon={<EyeIcon size={14} />} onClick={() => openLink(url)}>
                Preview
              </LinkButton>
            </div>
            <div className="kivo-schedule__between">
              <Input
                readOnly
                aria-label={`${name} link`}
                value={url.replace(/^https?:\/\//i, '')}
                onFocus={({ target }) => target.select()}
              />
              <CopyButton text={url} look={index === 0 ? 'filled' : 'tinted'} />
            </div>
          </div>
          {isOnItsOwn && hasCalendar && (
            <p>
              It has hours of its own, so clients may book times here that are taken on your calendars.{' '}
              <LinkButton onClick={() => navigateTo(`/forms/my-forms/${encodeURIComponent(id)}`)}>
                Choose its calendar
              </LinkButton>
            </p>
          )}
          {isForm && (
            <VideoLinkField
              label="Video link"
              value={videoLink}
              hint="Optional. With a link, clients can pick In person or Video."
              onSave={(link) => saveVideoLink(id, link)}
            />
          )}
        </div>
      ))}
      <p className="kivo-schedule__hint">
        A booking page offers the open times of its calendar, or hours of its own. Choose which on the form in Forms.
      </p>
    </SettingsCard>
  )
}
