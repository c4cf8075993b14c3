/*
 * Renders the settings for what visitors get outside open hours and for how they book. The
 * components read the shared config through useChatSetup and send small patches back through save,
 * so no draft of the config is held here. Closed picks the after-hours behaviour and mounts
 * HoursLine, which tells whose open hours apply, and Booking. Booking loads the booking pages and,
 * by its mode, mounts a page picker, a link field or neither. The picker gets the loaded pages as
 * props, so the choice list and the picker work from one load.
 */
import { readBookingPages } from '#renderer/automations/bookingPages.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { usePracticeHours } from '#renderer/lines/usePracticeHours.ts'
import { hoursSummary } from '#shared/lines/practiceHours.ts'
import { webLink } from '#shared/values/links.ts'
import { Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { RadioCardGroup } from '#ui/RadioCardGroup.tsx'

import { FieldError, ListField, TextField, ToggleField } from './ChatFields.tsx'
import { useChatSetup } from './chatSetup.ts'
import {
  AFTER_HOURS_CHOICES,
  afterHoursOf,
  bookingOf,
  bookingPatch,
  chatBookingPage,
  hoursLine,
} from './closedHours.ts'

/**
 * Returns what to tell the user, or null when the text may be saved. Empty text passes because
 * clearing the link is allowed; Booking then stores null. The parse test comes before webLink so
 * that "example.com/book", which has no scheme, gets the hint about full links, and the scheme
 * message is left for text that does parse.
 */
function linkProblem(text: string): string | null {
  if (!text) return null
  if (!URL.canParse(text)) return 'Use a full link, like https://www.example.com/book'
  return webLink(text, { http: true }) ? null : 'Use a link that starts with https://'
}

/** What the chat does while the practice is closed, and booking. */
export function Closed({ onOpenHours }: { onOpenHours: () => void }) {
  const { config, save, readOnly } = useChatSetup()
  // Decides both the wording of the contact form hint and whether the after-hours message field is
  // mounted. Picking another choice sends after_hours alone, so the message text is hidden here
  // without being cleared by this patch.
  const isClosing = afterHoursOf(config) === 'close'
  return (
    <>
      <Labelled label="After hours">
        <RadioCardGroup
          aria-label="After hours"
          options={AFTER_HOURS_CHOICES.map((choice) => ({ ...choice, disabled: readOnly }))}
          value={afterHoursOf(config)}
          onChange={(after_hours) => void save({ after_hours })}
        />
        <FieldError keys={['after_hours']} />
        <HoursLine onOpenHours={onOpenHours} />
      </Labelled>
      <ToggleField
        field="contact_form_enabled"
        label="Leave a message after hours"
        hint={
          isClosing
            ? 'Visitors leave their name, number and a message for your team.'
            : 'The assistant can also offer a short form for their name, number and a message.'
        }
      />
      {isClosing && (
        <TextField
          field="after_hours_message"
          label="After-hours message"
          multiline
          maxLength={500}
          hint="Shown with your practice’s number while the chat is closed."
          value={config.after_hours_message}
          onSave={(after_hours_message) => save({ after_hours_message })}
        />
      )}
      <Booking />
    </>
  )
}

/**
 * Tells which open hours the chat follows. Saving business_hours as null drops the chat's own
 * hours in favour of the practice's, so that button shows only while line.isOwn is true.
 */
function HoursLine({ onOpenHours }: { onOpenHours: () => void }) {
  const { config, save, readOnly } = useChatSetup()
  const hours = usePracticeHours()
  // Null stands in until the practice hours arrive, so a line exists from the first render;
  // words() decides whether it may be shown yet.
  const line = hoursLine(config, hoursSummary(hours.data?.hours ?? null))

  function words() {
    // The chat's own hours come from the config and needn't wait for the practice hours. Hours
    // that are already loaded also win over a failure: the text stays, and only the button turns
    // into "Try again".
    if (line.isOwn || hours.data !== undefined) return line.text
    return hours.failed ? 'Couldn’t load your open hours.' : 'Loading your open hours…'
  }
  return (
    <>
      <Hint>
        <span>
          {words()} ·{' '}
          {hours.failed && !line.isOwn ? (
            <LinkButton onClick={() => void hours.reload()}>Try again</LinkButton>
          ) : (
            <LinkButton onClick={onOpenHours}>Change open hours</LinkButton>
          )}
          {line.isOwn && (
            <>
              {' · '}
              <LinkButton disabled={readOnly} onClick={() => void save({ business_hours: null })}>
                Use the practice hours
              </LinkButton>
            </>
          )}
        </span>
      </Hint>
      <FieldError keys={['business_hours']} />
    </>
  )
}

function Booking() {
  const { config, save } = useChatSetup()
  const load = useLoad({ key: ['receptionist', 'bookingPages'], load: readBookingPages })
  // Undefined means not loaded and an empty list means the practice has no pages. Both disable
  // "Book in the chat", but only the empty list brings the hint to make a page in Forms.
  const pages = load.data
  // The current mode also guards the options: "Book in the chat" stays enabled when it is already
  // the choice, even with no pages, so the list never shows its own value as disabled.
  const mode = bookingOf(config)
  return (
    <>
      <div>
        <ListField
          label="Booking"
          options={[
            { value: 'off', label: 'Off' },
            { value: 'chat', label: 'Book in the chat', disabled: mode !== 'chat' && !pages?.length },
            { value: 'page', label: 'Your booking page' },
          ]}
          value={mode}
          onChange={(next) => save(bookingPatch(next, config, pages))}
        />
        <FieldError keys={['scheduling_enabled']} />
        {load.failed && (
          <Hint>
            <span>
              Couldn’t load your booking pages. <LinkButton onClick={() => void load.reload()}>Try again</LinkButton>
            </span>
          </Hint>
        )}
        {mode !== 'chat' && pages?.length === 0 && (
          <Hint>To book in the chat, make a booking page in Forms first.</Hint>
        )}
      </div>
      {mode === 'chat' && <BookingPage pages={pages} loading={load.loading} />}
      {mode === 'page' && (
        <TextField
          field="scheduling_url"
          label="Booking page"
          maxLength={500}
          placeholder="https://"
          check={linkProblem}
          value={config.scheduling_url}
          onSave={(url) => save({ scheduling_url: url || null })}
        />
      )}
    </>
  )
}

interface BookingPageProps {
  /**
   * Undefined until the pages have loaded, which BookingPage must keep apart from an empty list.
   */
  pages: Awaited<ReturnType<typeof readBookingPages>> | undefined
  loading: boolean
}

function BookingPage({ pages, loading }: BookingPageProps) {
  const { config, save } = useChatSetup()
  // Null has two meanings here: the pages aren't loaded, or none of them matches the config. The
  // warning below therefore also checks that pages is defined, or it would flash during loading.
  const chosen = pages ? chatBookingPage(config, pages) : null

  function hint() {
    if (!pages || chosen) return 'Visitors pick a time from this booking page, in the chat.'
    if (pages.length === 0)
      return 'Make a booking page in Forms, then pick it here. Until then the chat doesn’t offer booking.'
    // Reached only with pages loaded, at least one of them, and none chosen. The value 'auto'
    // means nobody has picked a page yet; with another stored value, such as the id of a deleted
    // page, booking stays off until a new pick.
    return config.scheduling_form_id === 'auto'
      ? 'Pick the booking page visitors book on. Until then the chat uses your main booking page.'
      : 'That booking page is gone. Pick another; until then the chat doesn’t offer booking.'
  }
  return (
    <div>
      <ListField
        label="Booking page"
        options={(pages ?? []).map(({ id, name }) => ({ value: id, label: name }))}
        value={chosen}
        placeholder={pages?.length === 0 ? 'No booking page yet' : 'Pick a booking page'}
        loading={loading}
        warning={pages !== undefined && !chosen}
        onChange={(id) => save({ scheduling_form_id: id })}
      />
      <FieldError keys={['scheduling_form_id']} />
      <Hint>{hint()}</Hint>
    </div>
  )
}
