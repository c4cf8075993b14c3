/*
 * Shows what is known about one phone number, whether or not a card exists for it. The number is
 * brought into one form first, and that form drives the card lookup, the activity, the actions and
 * any new card. CardName and CardNotes can both create the card on their first save; afterwards
 * they announce the change, which makes the lookup run again and hands them the new card. The name
 * found is also reported to the surrounding frame.
 */
import { Button, Input } from 'antd'

import './contactPage.css'
import { useEffect, useEffectEvent, useState, type FormEvent } from 'react'

import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import { ShowOlder } from '#renderer/data/reading/ShowOlder.tsx'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { PageProps } from '#renderer/frame/shell/feature.ts'
import type { ContactCard } from '#shared/clients/contacts.ts'
import { formatPhone, toUsE164 } from '#shared/clients/phone.ts'
import type { CardInput } from '#shared/ipcChannels/contacts.ts'
import { dots, plural } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { PencilIcon, PersonPlusIcon } from '#ui/icons/icons.ts'
import { useToast } from '#ui/useToast.ts'

import { ActivityList } from './ActivityList.tsx'
import { CardActions, CardNotes, cardsChanged, CardSection, RemoveCard } from './CardParts.tsx'
import { countOf, isCut, useNumberActivity } from './useNumberActivity.ts'

const NEWEST = 50

type Props = PageProps<'ContactPage'>

/** The content of the contact drawer. Nothing typed for one number carries over to the next. */
export const ContactPage = (props: Props) => <NumberDetails key={props.phoneNumber} {...props} />

/**
 * If toUsE164 yields nothing, the number keeps just its digits and plus signs, so "+44 20 7946
 * 0958" becomes "+442079460958".
 */
function NumberDetails({ phoneNumber, lines, knownLines, onBack, onContactLoaded }: Props) {
  // With its country code, so that a number never gets a second card.
  const phone = toUsE164(phoneNumber) ?? phoneNumber.replace(/[^\d+]/g, '')
  const { contacts } = window.kivo
  const lookup = useLoad({
    key: ['contacts', 'card', phone],
    load: () => contacts.getByPhone(phone),
    live: { signals: ['people'], pageEvents: ['kivo-contacts-changed'], focus: false, pollMs: false },
  })
  // Doubles with each request for older items: 50, 100, 200. It is one limit for messages, calls
  // and voicemails alike.
  const [most, setMost] = useState(NEWEST)
  const limits = { messages: most, calls: most, voicemails: most }
  const activity = useNumberActivity(phone, limits)
  // While something is cut off, the counts are left out, because they would pass off a part as the
  // whole.
  const hasOlder = isCut(activity, limits)
  // Undefined until an answer is in, and null once it is known that the number has no card. The
  // notes and the remove button depend on this difference.
  const card = lookup.data

  // An empty name becomes null, so a nameless card is reported in the same way as no card.
  const name = card?.display_name || null
  // Calls the latest onContactLoaded without making it a dependency. A parent that passes a new
  // function on each render therefore doesn't set off another report; only a changed name does.
  // The first report comes on mount and is null if the lookup has no answer yet.
  const report = useEffectEvent(onContactLoaded)
  useEffect(() => report(name), [name])

  async function saveNotes(change: CardInput) {
    // Another computer may have saved the number since it was looked up, and must not lose the name.
    const current = card ?? (await contacts.getByPhone(phone))
    // An update carries the change alone, so the card's name stays as it is.
    await (current ? contacts.update(current.id, change) : contacts.create({ phoneNorm: phone, ...change }))
  }
  const interactions = activity.data?.rows.length ?? 0

  return (
    <div className="kivo-contact-page">
      <div className="kivo-contact-page__head">
        <Loaded from={lookup} what="contacts" placeholder={<p className="kivo-text-quiet">Loading…</p>}>
          {(found) => <CardName phone={phone} card={found} />}
        </Loaded>
        <CardActions phone={phone} lines={lines} onLeave={onBack} />
        {activity.data && !hasOlder && (
          <p className="kivo-text-quiet">
            {dots(plural(countOf(activity, 'message'), 'message'), plural(countOf(activity, 'call'), 'call'))}
          </p>
        )}
      </div>
      {/* Without an answer, a first note would overwrite the name and note of a card that may exist. */}
      {card !== undefined && <CardNotes phone={phone} notes={card?.notes ?? ''} onSave={saveNotes} />}
      <CardSection title="Activity" aside={interactions > 0 && !hasOlder && plural(interactions, 'interaction')}>
        <ActivityList activity={activity} lines={knownLines} />
        {hasOlder && <ShowOlder what="calls and texts" load={async () => setMost(2 * most)} />}
      </CardSection>
      {card && <RemoveCard card={card} />}
    </div>
  )
}

/** Unless it has moved on. */
const takeFocus = (button: HTMLButtonElement | null) =>
  document.activeElement === document.body ? button?.focus() : undefined

/** Renames the card, or saves the number as one. */
function CardName({ phone, card }: { phone: string; card: ContactCard | null }) {
  const toast = useToast()
  // Undefined means not opened yet, null means closed again, and a string is the open field. Only
  // null moves the focus to the button, so merely opening the drawer doesn't.
  const [draft, setDraft] = useState<string | null>()
  /** The button that takes the closed field's place. */
  const backRef = draft === null ? takeFocus : undefined
  // Empty while the field is closed or holds nothing but spaces, which blocks saving.
  const displayName = draft?.trim() ?? ''
  const save = useAction(
    async () => {
      const { contacts } = window.kivo
      await (card ? contacts.update(card.id, { displayName }) : contacts.create({ phoneNorm: phone, displayName }))
    },
    {
      check: ['contacts'],
      failure: card ? 'Failed to update name' : 'Failed to save contact',
      onDone() {
        // Closing the field brings the button back, and with it the focus. A failed save skips
        // this and keeps the typed name.
        setDraft(null)
        cardsChanged()
        // A rename shows in the heading at once the card is reloaded and gets no message; a first
        // name does.
        if (!card?.display_name) toast.success('Contact saved')
      },
    },
  )

  function submit(event: FormEvent) {
    // Otherwise the browser would submit the form itself and reload the window.
    event.preventDefault()
    if (displayName) save.run()
  }

  // Tested by type, because the field opens for a new contact with an empty string, which is
  // falsy.
  const form = typeof draft === 'string' && (
    <form className="kivo-contact-page__row" onSubmit={submit}>
      <Input
        autoFocus
        aria-label="Contact name"
        placeholder="Contact name"
        value={draft}
        onChange={({ target }) => setDraft(target.value)}
      />
      <Button type="primary" htmlType="submit" disabled={!displayName} loading={save.busy}>
        Save
      </Button>
      <Button onClick={() => setDraft(null)}>Cancel</Button>
    </form>
  )

  // Covers both no card and a card without a name. The number stays as the heading with the form
  // below it, whereas a named card's form takes the place of its heading.
  if (!card?.display_name) {
    return (
      <>
        <div className="kivo-contact-page__row">
          <h2 className="kivo-contact-page__name">{formatPhone(phone)}</h2>
          {!form && (
            <ActionButton ref={backRef} onClick={() => setDraft('')}>
              <PersonPlusIcon size={16} />
              Save Contact
            </ActionButton>
          )}
        </div>
        {form}
      </>
    )
  }
  return (
    <div>
      {form || (
        <div className="kivo-contact-page__row">
          <h2 className="kivo-contact-page__name">{card.display_name}</h2>
          <ActionButton ref={backRef} look="icon" aria-label="Rename" onClick={() => setDraft(card.display_name)}>
            <PencilIcon size={16} />
          </ActionButton>
        </div>
      )}
      <p className="kivo-text-quiet">{formatPhone(phone)}</p>
    </div>
  )
}
