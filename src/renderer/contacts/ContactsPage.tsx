/*
 * Shows the contact list beside the chosen person's story, together with the sheet that adds or
 * edits a contact. The directory feeds the list, and the list's contacts and the selected id
 * together decide which record is open; changes are written through functions built on the
 * directory's setter. A phone or person link handed in from outside is resolved after a reload: it
 * opens the one match, narrows the list to several, or starts a new contact.
 */
import { useEffect, useEffectEvent, useMemo, useState } from 'react'

import { contactSearch } from '#renderer/data/clients/directory.ts'
import { currentDirectory, useDirectory } from '#renderer/data/clients/useDirectory.ts'
import { whoMayHaveWritten, whoWrote } from '#renderer/data/clients/whoWrote.ts'
import { writtenBy, type Writer } from '#renderer/data/clients/writtenBy.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { PageProps } from '#renderer/frame/shell/feature.ts'
import { clinicianOptions, idsOf, type ContactInput, type PersonRecord } from '#shared/clients/contacts.ts'
import { samePhone } from '#shared/clients/phone.ts'
import { sameEmail } from '#shared/clients/sameEmail.ts'
import { ContactsIcon } from '#ui/icons/icons.ts'
import { NothingChosen } from '#ui/page/DetailPane.tsx'
import { ListDetailLayout } from '#ui/page/ListDetailLayout.tsx'
import { useToast } from '#ui/useToast.ts'

import { CONTACT_PAYMENTS_COPY } from './about/paymentsCopy.ts'
import { useContactPaymentsView } from './about/useContactPaymentsView.ts'
import { createContactChanges } from './contactChanges.ts'
import { CONTACTS_SPINE_COPY as COPY } from './contactsCopy.ts'
import { ContactList } from './list/ContactList.tsx'
import { ContactListHead } from './list/ContactListHead.tsx'
import { ListNotice } from './list/ListNotice.tsx'
import { useContactList } from './list/useContactList.ts'
import { NewContactSheet } from './sheet/NewContactSheet.tsx'
import { ContactStory } from './story/ContactStory.tsx'
import { useActivity } from './useActivity.ts'

/**
 * Tells a link to one person from a phone or email.
 */
const PERSON_LINK = 'person:'

const SHARED_PHONE = {
  shared: 'Added. Calls and texts from this phone show for everybody who shares it.',
  missing: 'Added, but without phone and email: they stay with whoever had them first. Try again in “Edit details”.',
}

/**
 * Null means closed. An edit holds the id rather than the record, so the sheet gets the record as
 * it stands now.
 */
type Sheet = { mode: 'new'; known?: Partial<Writer> } | { mode: 'edit'; personId: string } | null

export function ContactsPage({ admin, knownLines: lines, initialPhone, onPhoneConsumed }: PageProps<'ContactsPage'>) {
  const toast = useToast()
  const directory = useDirectory()
  const activity = useActivity()
  const paymentsView = useContactPaymentsView()
  const list = useContactList(directory)
  const { data: members = [] } = useLoad({
    key: ['contacts', 'members'],
    load: async () => clinicianOptions(await window.kivo.users.list()),
  })
  const [selectedId, setSelectedId] = useState<string | null>(null)
  const [sheet, setSheet] = useState<Sheet>(null)
  const [writingNote, setWritingNote] = useState(false)
  const { contacts } = list
  const current = useMemo(() => contacts.find(({ person_id }) => person_id === selectedId), [contacts, selectedId])
  // The last record found for a selection, kept so that an open note or edit still has its contact
  // after that one drops out of the list.
  const [lastKnown, setLastKnown] = useState(current)
  // Setting state while rendering is fine here: the comparison ends it after one extra pass.
  if (current && current !== lastKnown) setLastKnown(current)
  const editing = sheet?.mode === 'edit' && sheet.personId === selectedId
  // A contact that a colleague deletes or merges closes itself, but never takes along what is being written about them.
  const gone = !current && directory.data?.state === 'ready' && (writingNote || editing)
  // The id check keeps one person's remembered record from showing under the selection of another.
  const selected = gone && lastKnown?.person_id === selectedId ? lastKnown : current
  const { set, reload } = directory
  const changes = useMemo(() => {
    const all = createContactChanges(set, () => toast.warning(CONTACT_PAYMENTS_COPY.handoverPending))
    async function remove(personId: string, rev: number): Promise<void> {
      await all.remove(personId, rev)
      // Closes the contact only if it is still the open one, as another may have been chosen while
      // the removal ran. If the removal rejects, this is skipped and the contact stays open.
      setSelectedId((id) => (id === personId ? null : id))
    }
    return { ...all, remove }
  }, [set, toast])

  /** Opens a contact that may not be among those shown. */
  function reveal({ person_id }: PersonRecord) {
    // Comes along with the selection because a search or filter could hide the contact that is
    // about to open.
    list.showEveryone()
    setSelectedId(person_id)
    setSheet(null)
  }

  // Reads the selection without making the effect below depend on it; otherwise every click on a
  // contact would reload and resolve the link again.
  const openedNow = useEffectEvent(() => selectedId)
  // Resolves a link once the directory has been reloaded. A new contact is offered only if the
  // link isn't to a person and the directory is ready, since without a loaded directory a missing
  // match proves nothing.
  const openLink = useEffectEvent((link: string, openedBefore: string | null) => {
    const current = currentDirectory()
    const everyone = current?.entries.map(({ contact }) => contact) ?? []
    const writer = writtenBy.get()
    // A family shares a phone, and the next one who is added may be another of them.
    writtenBy.reset()
    // Whoever has pressed a contact meanwhile means that one.
    if (selectedId !== openedBefore) return onPhoneConsumed()
    const byId = link.startsWith(PERSON_LINK)
    // The remembered writer counts only if their phone or email is the link itself; details left
    // over from somebody else are ignored.
    const known = samePhone(writer?.phone, link) || sameEmail(writer?.email, link) ? writer : null
    const sender = known && { ...known, at: Date.now() }
    const family = sender
      ? whoMayHaveWritten(sender, everyone, [])
      : everyone.filter((contact) =>
          byId
            ? idsOf(contact).some((id) => PERSON_LINK + id === link)
            : contact.phones.some((phone) => samePhone(phone, link)),
        )
    // With a writer, whoWrote decides and may find nobody. Without one, only a single match is
    // opened: two contacts with the same phone give false here and lead to the narrowed list
    // below.
    const found = sender ? whoWrote(sender, everyone, []) : family.length === 1 && family[0]
    if (found) reveal(found)
    else if (family.length > 0) {
      // Only the person can tell which of them it is.
      const shared = [link, sender?.email, sender?.name].find((way) => way && family.every(contactSearch(way)))
      // Nobody stays open, as it isn't known who is meant. `shared` is the first of link, email
      // and name whose search matches every one of them, so that the narrowed list leaves none
      // out.
      setSelectedId(null)
      list.showOnly(shared ?? '')
    } else if (!byId && current?.state === 'ready')
      setSheet({ mode: 'new', known: known && !known.phone ? known : { ...known, phone: link } })
    // Called here as well as on the early return, so the owner learns that the link is dealt with
    // even if nothing was found.
    onPhoneConsumed()
  })
  // The cached list may not have a caller who became a contact a moment ago.
  useEffect(() => {
    if (!initialPhone) return
    let wanted = true
    // Noted before the reload, so that openLink can tell whether the person chose another contact
    // during the wait.
    const openedBefore = openedNow()
    void reload().then(() => wanted && openLink(initialPhone, openedBefore))
    // A newer link or an unmount during the reload keeps the older link from opening anything.
    return () => void (wanted = false)
  }, [initialPhone, reload])

  // Undefined while a new contact is added, which is how `save` tells adding from editing. It may
  // be the remembered record if the contact is gone.
  const edited = editing ? selected : undefined
  async function add(input: ContactInput, sharesPhone: boolean) {
    const answer = await changes.create(input, sharesPhone)
    // If the answer isn't ok, the contact that exists already is opened instead. Either way reveal
    // closes the sheet.
    reveal(answer.ok ? answer.contact : answer.existing)
    if (answer.ok && answer.phone) toast.info(SHARED_PHONE[answer.phone], { seconds: 10 })
  }
  async function save(input: ContactInput, sharesPhone = false) {
    if (!edited) return add(input, sharesPhone)
    // An edit that changed nothing just closes the sheet. If the update rejects, the closing line
    // isn't reached and what was typed stays.
    if (Object.keys(input).length > 0) await changes.update(edited.person_id, input)
    setSheet(null)
  }

  const openNew = () => setSheet({ mode: 'new' })
  const listed = list.state === 'list' || list.state === 'nomatch'
  // Keyed by person, so state inside the story starts afresh for each contact and nothing
  // half-written carries over to the next.
  const story = list.state === 'list' && selected && (
    <ContactStory
      key={selected.person_id}
      admin={admin}
      contact={selected}
      gone={gone}
      contacts={contacts}
      knownTags={list.knownTags}
      lines={lines}
      members={members}
      activity={activity}
      paymentsView={paymentsView}
      changes={changes}
      onEdit={() => setSheet({ mode: 'edit', personId: selected.person_id })}
      onWritingNote={setWritingNote}
    />
  )

  return (
    <>
      <ListDetailLayout
        listLabel="Contacts"
        listWidth={340}
        openedId={story ? selectedId : null}
        onBack={() => setSelectedId(null)}
        listHeader={
          <ContactListHead
            list={list}
            count={listed ? contacts.length : null}
            onNew={directory.data?.state === 'ready' ? openNew : undefined}
          />
        }
        list={
          list.state === 'list' ? (
            <ContactList
              entries={list.shown}
              filter={list.filter}
              directory={directory}
              activity={activity}
              lines={lines}
              selectedId={selectedId}
              onSelect={setSelectedId}
            />
          ) : (
            <ListNotice
              state={list.state}
              onNew={openNew}
              onRetry={() => Promise.all([reload(), activity.reload()])}
              onShowEveryone={list.showEveryone}
            />
          )
        }
        detail={
          story ||
          (listed && <NothingChosen icon={<ContactsIcon size={22} />} title={COPY.pick} text={COPY.pickText} />)
        }
      />
      {(sheet?.mode === 'new' || edited) && (
        <NewContactSheet
          key={edited?.person_id ?? (sheet?.mode === 'new' ? sheet.known?.phone || sheet.known?.email : undefined)}
          contact={edited}
          gone={gone}
          known={sheet?.mode === 'new' ? sheet.known : undefined}
          contacts={contacts}
          members={members}
          onClose={() => setSheet(null)}
          onSave={save}
          onOpenExisting={async (contact, wrong) => {
            // Written before the contact is opened, so a rejected update leaves the sheet as it
            // was.
            if (wrong) await changes.update(contact.person_id, { corrected_phone: wrong })
            reveal(contact)
          }}
          onMerge={async (other) => {
            // Only an edited contact can be merged; while a new one is being added this does
            // nothing.
            if (edited) await changes.merge(edited.person_id, other.person_id)
          }}
        />
      )}
    </>
  )
}
