/*
 * Gets a new local fax number in two steps: search by area code and choose, then name it and
 * order. The chosen number decides which step is drawn. Both steps share the state of this one
 * component, so Back returns to the offers and keeps the name without another search. Bringing an
 * existing number is handed to the host through onBring.
 */
import { Input } from 'antd'

import './faxNumbers.css'
import { useState } from 'react'

import { FaxPane, Line, Quiet, Row, Rows } from '#renderer/fax/FaxPane.tsx'
import { FAX_COPY } from '#renderer/fax/model/faxCopy.ts'
import { refusalText } from '#renderer/fax/model/refusalText.ts'
import { useFaxAction } from '#renderer/fax/model/useFaxAction.ts'
import { upsertFaxNumber } from '#renderer/fax/model/useFaxNumbers.ts'
import { navigateTo } from '#renderer/frame/shell/navigation.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import type { AvailableFaxNumber, FaxNumber } from '#shared/practice/fax.ts'
import { dots } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ArrowLeftRightIcon, PlusIcon, SearchIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { FaxChoice } from './FaxChoice.tsx'
import { PRACTICE_DETAILS } from './FaxNumberPane.tsx'

/**
 * Caps the offers that are shown, however many the search returns.
 */
const MOST_OFFERED = 6

export interface GetFaxNumberPaneProps {
  practice: string
  /** The practice has no fax number yet, and none is moving in. */
  first: boolean
  onAdded: (number: FaxNumber) => void
  /** Without it, bringing a number over isn't offered. */
  onBring?: () => void
}

export function GetFaxNumberPane({ practice, first, onAdded, onBring }: GetFaxNumberPaneProps) {
  const [areaCode, setAreaCode] = useState('')
  // Null means that no search has answered yet, while an empty list means that the area code has
  // no numbers; only the second shows the message about it.
  const [found, setFound] = useState<{ areaCode: string; numbers: AvailableFaxNumber[] } | null>(null)
  const [chosen, setChosen] = useState<string | null>(null)
  // first counts only on the first render. If it changes later, the name in the field stays.
  const [name, setName] = useState(first ? 'Main fax' : '')
  const search = useFaxAction((code: string) => window.kivo.fax.searchNumbers(code), {
    failure: refusalText('NETWORK'),
    // Keeps the code that was searched, not the one in the field, which may have changed
    // meanwhile. The Search link compares the two: after an answer for 512 it hides, and typing
    // 513 brings it back while the offers for 512 stay on view.
    onDone: ({ numbers }, code) => setFound({ areaCode: code, numbers: numbers.slice(0, MOST_OFFERED) }),
  })
  // A failure leaves chosen set, so another try sends the same phone number, as the UNKNOWN text
  // asks. The name is passed as typed; the trim on the button only rules out a blank one.
  const order = useFaxAction((phoneNumber: string) => window.kivo.fax.orderNumber(phoneNumber, name), {
    failure: refusalText('NETWORK'),
    codes: {
      UNKNOWN: 'Kivo can’t tell whether you got this number. Try the same number again: it is never ordered twice.',
    },
    onDone({ number }) {
      // The number joins the shared ones before onAdded, so a host that opens it right away can
      // find it there.
      upsertFaxNumber(number)
      onAdded(number)
    },
  })

  // This early return has to stay below the hooks, which must run in the same order on every
  // render.
  if (chosen) {
    return (
      <FaxPane
        eyebrow="Step 2 of 2"
        title="Check your cover page"
        meta={dots(formatPhone(chosen), 'ready to receive in about a minute')}
      >
        <Rows>
          <Row label="Name">
            <Input
              autoFocus
              className="kivo-fax-numbers__field"
              aria-label="Fax number name"
              placeholder={first ? 'Main fax' : 'Billing fax'}
              maxLength={100}
              value={name}
              onChange={({ target }) => setName(target.value)}
            />
          </Row>
          <Row label="Cover page shows">
            {dots(practice, name.trim(), formatPhone(chosen))}
            <LinkButton onClick={() => navigateTo(PRACTICE_DETAILS)}>Change</LinkButton>
          </Row>
        </Rows>
        <Line>
          <ActionButton busy={order.busy} onClick={() => setChosen(null)}>
            Back
          </ActionButton>
          <ActionButton look="filled" disabled={order.busy || !name.trim()} onClick={() => order.run(chosen)}>
            {order.busy ? 'Getting it…' : 'Get this number'}
          </ActionButton>
        </Line>
      </FaxPane>
    )
  }

  // The length is test enough, because the field drops everything but digits and cuts the rest to
  // three.
  const complete = areaCode.length === 3
  return (
    <FaxPane eyebrow="Step 1 of 2" title={first ? 'Get a fax number' : 'Add a fax number'}>
      {onBring && (
        <FaxChoice
          icon={ArrowLeftRightIcon}
          title={FAX_COPY.bringTitle}
          text="Keep the number offices already use. About 1–3 weeks. You’ll need a recent bill from your fax service."
          onClick={onBring}
        />
      )}
      <FaxChoice
        icon={PlusIcon}
        title={FAX_COPY.newTitle}
        text="Pick a local number now. Ready to receive in about a minute."
      />
      <Line>
        <label className="kivo-fax-numbers__area">
          Area code
          <Input
            inputMode="numeric"
            placeholder="512"
            prefix={<SearchIcon size={16} />}
            value={areaCode}
            onChange={({ target }) => setAreaCode(target.value.replaceAll(/\D/g, '').slice(0, 3))}
            onPressEnter={() => complete && search.run(areaCode)}
          />
        </label>
        {complete && found?.areaCode !== areaCode && (
          <LinkButton disabled={search.busy} onClick={() => search.run(areaCode)}>
            Search
          </LinkButton>
        )}
      </Line>
      {found?.numbers.length === 0 && (
        <p role="status">No numbers in {found.areaCode} right now. Try a nearby area code.</p>
      )}
      {found && found.numbers.length > 0 && (
        <>
          <ul className="kivo-fax-numbers__offers" aria-label="Numbers you can get">
            {found.numbers.map(({ phoneNumber }) => (
              <li key={phoneNumber}>
                {formatPhone(phoneNumber)}
                <LinkButton label={`Choose ${formatPhone(phoneNumber)}`} onClick={() => setChosen(phoneNumber)}>
                  Choose
                </LinkButton>
              </li>
            ))}
          </ul>
          <Quiet>Next: check the practice name and phone number that go on your cover page.</Quiet>
        </>
      )}
    </FaxPane>
  )
}
