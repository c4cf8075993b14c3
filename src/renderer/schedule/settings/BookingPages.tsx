/*
 * Shows the booking pages in a settings card, with a preview, a link to copy and, for forms, a
 * field for a video link. The list is loaded when the viewer may manage settings. Saving a video
 * link writes to the service first and then patches the loaded list with the answer, so the list
 * isn’t read again.
 */
import { Input } from 'antd'

import { useOpenLink } from '#renderer/data/kept/useOpenLink.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { CopyButton } from '#renderer/data/saving/CopyButton.tsx'
import { LoadNote } from '#renderer/schedule/grid/controls.tsx'
import { idOf, recordOf, textOf, textOrNull } from '#shared/values/read.ts'
import { EyeIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { SettingsCard } from './SettingsCard.tsx'
import { VideoLinkField } from './VideoLinkField.tsx'

/**
 * The records are read field by field, as their shape isn’t taken for granted. Only a
 * has_scheduling that is exactly true lets a link through, so a record that lacks the field is
 * left out.
 */
async function readBookingPages() {
  const links = (await window.kivo.lines.listSendableLinks()).map(recordOf)
  return links
    .filter(({ has_scheduling }) => has_scheduling === true)
    .map(({ id, name, url, kind, video_link }) => ({
      id: idOf(id) ?? '',
      name: textOf(name),
      url: textOf(url),
      isForm: kind === 'form',
      videoLink: textOrNull(video_link),
    }))
}

interface BookingPagesProps {
  canManage: boolean
}

export function BookingPages({ canManage }: BookingPagesProps) {
  const pages = useLoad({ key: ['bookingSettings', 'pages'], load: readBookingPages, enabled: canManage })

  const openLink = useOpenLink()
  // The link is taken from the service’s answer and not from what was typed, so the card shows
  // what was stored. If the call fails, the error goes to the field that asked for the save and
  // the list stays as it was.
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
      {pages.data?.map(({ id, name, url, isForm, videoLink }, index) => (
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
      <p className="kivo-schedule__hint">A booking page’s hours are set on the form in Forms.</p>
    </SettingsCard>
  )
}
