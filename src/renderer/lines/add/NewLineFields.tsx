// The inputs of a new line, which the steps and the drawer arrange differently.
import { Input, Select, Switch } from 'antd'
import { useState } from 'react'

import './newLine.css'
import { Box, ControlRow, Row } from '#renderer/lineDialogs/FormParts.tsx'
import { AddressesUnread } from '#renderer/lines/emergency/AddressesUnread.tsx'
import { EmergencyAddressModal } from '#renderer/lines/emergency/EmergencyAddressModal.tsx'
import { ownerWords } from '#renderer/lines/lineWords.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { LINE_NAME_MAX } from '#shared/lines/lines.ts'
import { hoursSummary } from '#shared/lines/practiceHours.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Banner } from '#ui/Banner.tsx'
import { Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { InfoIcon, LockIcon, XIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { PhoneField } from '#ui/PhoneField.tsx'
import { RadioCardGroup } from '#ui/RadioCardGroup.tsx'
import { RowMenu } from '#ui/RowMenu.tsx'

import { TOLL_FREE_SECOND_LINE_REASON, tollFreeNote } from './tollFree.ts'
import type { NewLine } from './useNewLine.ts'
import type { NumberSearch } from './useNumberSearch.ts'

/**
 * Without a type argument the whole NewLine is required. A component that names its keys can be
 * given a smaller object, which is how LineChoices reuses some of these inputs with a form of its
 * own.
 */
interface Props<Used extends keyof NewLine = keyof NewLine> {
  form: Pick<NewLine, Used>
}

/**
 * The trimmed text is only derived in useNewLine. The field keeps the raw entry, so a space typed
 * between two words isn't swallowed while typing.
 */
export const NameField = ({ form, autoFocus = false }: Props & { autoFocus?: boolean }) => (
  <Labelled label="Name">
    <Input
      aria-label="Name"
      autoFocus={autoFocus}
      placeholder="e.g. Couples therapy"
      maxLength={LINE_NAME_MAX}
      value={form.name}
      onChange={({ target }) => form.change({ name: target.value })}
    />
    <Hint>Only your team sees it.</Hint>
  </Labelled>
)

/**
 * The owner id alone carries both answers: null selects the shared card, and an id selects the
 * person card and shows the select. Picking the person card stores the first person at once, so
 * the select never opens without a value.
 */
export function OwnerChoice({
  form: { users, me, owner, labelOf, chooseOwner },
}: Props<'users' | 'me' | 'owner' | 'labelOf' | 'chooseOwner'>) {
  // Puts the signed-in person first, which also makes them the default owner. The sort is stable
  // and works on a copy, so the others keep their order: with me = 'b', ['a', 'b', 'c'] becomes
  // ['b', 'a', 'c'].
  const people = users.map(({ user_id }) => user_id).toSorted((a, b) => Number(b === me) - Number(a === me))
  return (
    <Labelled label="Whose line is it?">
      <RadioCardGroup
        aria-label="Whose line is it?"
        value={owner ? 'person' : 'shared'}
        onChange={(kind) => chooseOwner(kind === 'person' ? (people[0] ?? null) : null)}
        options={[
          {
            value: 'shared',
            label: ownerWords(null),
            description: 'Front desk, intake, a program. Anyone can answer.',
          },
          {
            value: 'person',
            label: 'One person’s direct line',
            description: 'A clinician’s own number for their clients.',
            disabled: people.length === 0,
          },
        ]}
      />
      {owner && (
        <>
          <Select
            aria-label="Whose direct line"
            options={people.map((value) => ({ value, label: labelOf(value) }))}
            value={owner}
            onChange={chooseOwner}
          />
          <Hint>They’ll be on this line from the start. Their share card is gold.</Hint>
        </>
      )}
    </Labelled>
  )
}

/**
 * The old number is an entry of the form, while the area code, the toll-free switch and the picked
 * number live in the search object. That is why only the first field goes through change.
 */
export function NumberFields({ form: { how, oldNumber, draft, search, change } }: Props) {
  // An empty field isn't an error yet. Once something is typed, draft.forwardedFrom stays null
  // until the text parses as a US number, so a half-typed number is marked too. It is also null
  // for the other ways of getting a number, but then the field isn't shown.
  const invalid = oldNumber !== '' && !draft.forwardedFrom
  return (
    <>
      {how === 'forward' && (
        <>
          <Labelled label="Your number">
            <PhoneField
              aria-label="Your number"
              aria-invalid={invalid}
              status={invalid ? 'error' : ''}
              placeholder="(512) 555-0196"
              value={oldNumber}
              onChange={(typed) => change({ oldNumber: typed })}
            />
            <Hint>It stays with your phone company. You forward its calls to the new number below.</Hint>
          </Labelled>
          <strong>New Kivo number to forward to</strong>
        </>
      )}
      <Labelled label="Area code">
        <Row>
          <Input
            className="kivo-new-line__area"
            aria-label="Area code"
            inputMode="numeric"
            placeholder="512"
            disabled={search.tollFree}
            value={search.areaCode}
            onChange={({ target }) => search.setAreaCode(target.value)}
          />
          {search.offersTollFree && (
            <label className="kivo-new-line__toll-free">
              <Switch aria-label="Add a toll-free number" checked={search.tollFree} onChange={search.setTollFree} />
              Add a toll-free number
            </label>
          )}
        </Row>
        {search.offersTollFree && <Hint>{TOLL_FREE_SECOND_LINE_REASON}</Hint>}
      </Labelled>
      <div aria-busy={search.searching}>
        <Numbers search={search} />
      </div>
    </>
  )
}

/**
 * The order of the checks matters: a failed search may also have an empty list, and must offer a
 * retry instead of saying that the area has no numbers.
 */
function Numbers({ search }: { search: NumberSearch }) {
  if (search.failed) {
    return (
      <Banner tone="urgent" action="Try again" onAction={search.retry}>
        Couldn’t search for numbers.
      </Banner>
    )
  }
  // An empty list has two meanings, still searching or nothing found, and the searching flag tells
  // them apart. A list that is still filled during a new search stays on screen, marked busy by
  // the parent.
  if (search.numbers.length === 0) {
    return (
      <p className="kivo-new-line__none" role="status">
        {search.searching ? 'Finding numbers…' : 'No numbers here. Try another area code.'}
      </p>
    )
  }
  // A null value leaves every card unselected until a number is picked.
  return (
    <RadioCardGroup
      aria-label="Numbers"
      options={search.numbers.map(({ number, region }) => ({
        value: number,
        label: formatPhone(number),
        meta: region,
      }))}
      value={search.pick?.number ?? null}
      onChange={search.choose}
      footer={search.hasMore && <LinkButton onClick={search.showMore}>Show more numbers</LinkButton>}
    />
  )
}

/**
 * The change function is narrowed to the address alone, so a caller with fewer editable fields
 * than NewLine can still supply it.
 */
export interface E911RowProps {
  form: Pick<NewLine, 'via' | 'addresses' | 'address'> & { change: (fields: { addressId: string }) => void }
}

/**
 * Shows one of three things: the toll-free note, the state of unread addresses, or the chosen
 * address with a button to change it.
 */
export function E911Row({ form: { via, addresses, address, change } }: E911RowProps) {
  // Stays above the early returns, because React needs the same hooks to run in the same order on
  // every render.
  const [choosing, setChoosing] = useState(false)
  // Checked before the addresses: a toll-free number relies on the local line's address, so it has
  // nothing to choose here even when the addresses couldn't be read.
  if (via) return <Hint icon={<InfoIcon size={14} />}>{tollFreeNote(via)}</Hint>
  // Until the addresses are read, a missing one can't be told from an unknown one, so the warning
  // below has to wait.
  if (!addresses.data) return <AddressesUnread from={addresses} />
  const missing = (
    <span className="kivo-text-warning">Not set yet. 911 needs to know where this line’s phones are.</span>
  )
  return (
    <Box>
      <ControlRow title="911 address" note={address?.text ?? missing}>
        <LinkButton onClick={() => setChoosing(true)}>{address ? 'Change' : 'Add'}</LinkButton>
      </ControlRow>
      {choosing && (
        <EmergencyAddressModal
          value={address?.id}
          onCancel={() => setChoosing(false)}
          onChosen={(addressId) => {
            // Stores the id and then closes the dialog. The row gets its new text from the address
            // prop, which the form looks up again by that id. Cancelling stores nothing.
            change({ addressId })
            setChoosing(false)
          }}
        />
      )}
    </Box>
  )
}

/**
 * Null hours mean that the service keeps no practice hours, so there is no choice to offer.
 * Undefined hours, not read yet, pass this check and the question is still shown.
 */
export function RingsWhen({ form: { rings, hours, change } }: Props) {
  if (hours === null) return null
  // Hours that aren't read yet are summarised like a practice without a schedule, as null. With no
  // summary, the first card says that the line rings day and night for now.
  const open = hoursSummary(hours?.hours ?? null, { ampm: true })
  return (
    <Labelled label="When does it ring?">
      <RadioCardGroup
        aria-label="When does it ring?"
        value={rings}
        onChange={(chosen) => change({ rings: chosen })}
        options={[
          {
            value: 'open',
            label: 'In your open hours',
            description: open
              ? `${open}. At other times, callers can leave a voicemail.`
              : 'Day and night, until you have set your open hours.',
          },
          { value: 'always', label: 'Day and night' },
        ]}
      />
    </Labelled>
  )
}

/**
 * The chips are drawn from members, which the form derives from people and the owner, but edits
 * write only people. Keep the two apart: saving members as people would leave a former owner on
 * the line after the owner changes.
 */
export function WhoAnswers({
  form: { users, me, owner, people, members, labelOf, change },
}: Props<'users' | 'me' | 'owner' | 'people' | 'members' | 'labelOf' | 'change'>) {
  // Those already on the line are left out, so nobody can be added twice. Once everyone is on it,
  // the menu disappears.
  const others = users.map(({ user_id }) => user_id).filter((userId) => !members.includes(userId))
  return (
    <Labelled label="Who answers">
      <Row>
        {members.map((userId) => {
          // Another person's direct line keeps them on it, with a lock and a reason. If you are
          // the owner there is no lock, but no remove button either, since your own chip never
          // gets one.
          const isLocked = userId === owner && userId !== me
          return (
            <span
              key={userId}
              className="kivo-new-line__chip"
              title={isLocked ? 'Their direct line, so they’re always on it' : undefined}
            >
              {labelOf(userId)}
              {userId === owner && ` · ${isLocked ? 'their' : 'your'} direct line`}
              {isLocked && <LockIcon size={14} />}
              {userId !== me && !isLocked && (
                <ActionButton
                  look="icon"
                  aria-label={`Remove ${labelOf(userId)}`}
                  onClick={() => change({ people: people.filter((other) => other !== userId) })}
                >
                  <XIcon size={14} />
                </ActionButton>
              )}
            </span>
          )
        })}
        {others.length > 0 && (
          <RowMenu
            look="link"
            label="Add person"
            items={others.map((userId) => ({
              label: labelOf(userId),
              // Builds a new array instead of pushing, because the current one is React state.
              onSelect: () => change({ people: [...people, userId] }),
            }))}
          />
        )}
      </Row>
    </Labelled>
  )
}
