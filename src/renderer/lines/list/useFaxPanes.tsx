/*
 * Runs the fax part of the lines page as one hook, which returns the section of the list, the pane
 * of the chosen entry, the id that is open and a way to close it. Own numbers and numbers moving
 * in share one list of ids, and a choice is looked up among the own numbers first. Until somebody
 * chooses, the view follows from the page's start props; from then on the stored choice decides.
 * The sheet for bringing a number has its own state and is drawn with the section.
 */
import { useState } from 'react'

import { useFaxNumbers } from '#renderer/fax/model/useFaxNumbers.ts'
import { FaxHint } from '#renderer/fax/numbers/FaxHint.tsx'
import { FaxNumberPane } from '#renderer/fax/numbers/FaxNumberPane.tsx'
import { FaxPortPane } from '#renderer/fax/numbers/FaxPortPane.tsx'
import { useFaxPorts } from '#renderer/fax/numbers/faxPorts.ts'
import { FaxPortSheet } from '#renderer/fax/numbers/FaxPortSheet.tsx'
import { GetFaxNumberPane } from '#renderer/fax/numbers/GetFaxNumberPane.tsx'
import type { PageProps } from '#renderer/frame/shell/feature.ts'
import { interruptedPort, useInterruptedPort, type OpenedPort } from '#renderer/porting/flow/interruptedPort.ts'
import { PortOutNotice } from '#renderer/porting/out/PortOutNotice.tsx'
import { reloadTransfers } from '#renderer/porting/useTransfers.ts'
import { toLinePortOut, toLinePortOutStopped } from '#shared/lines/portOut.ts'

import { FaxLines, showsFaxLines } from './FaxLines.tsx'

type Props = PageProps<'LinesPage'>

/** What the right side shows: a fax number, one that is moving in, or the way to a new one. */
type FaxView = { id: string } | 'get' | null

/** Without an id, the first one is asked for. */
function startView({ faxStart, faxId }: Props, ids: readonly string[]): FaxView {
  // An id that isn't found falls back to the first one: with ids 'a' and 'b' and a faxId of 'x',
  // 'a' opens. An empty list leads to 'get', even for a start at 'number'.
  const id = ids.find((one) => one === faxId) ?? ids[0]
  return faxStart === 'number' && id ? { id } : 'get'
}

/** The fax numbers on the lines page: their section of the list, and the pane of whichever is chosen. */
export function useFaxPanes(props: Props) {
  const { session, admin, practiceName, faxStart, faxId, onNavigate } = props
  const own = useFaxNumbers()
  const { ports, loading } = useFaxPorts(admin)
  // Undefined means that nobody has chosen yet, so the start view may apply. Null means closed,
  // and keeps the start view from coming back.
  const [chosen, setChosen] = useState<FaxView>()
  const interrupted = useInterruptedPort(ports)
  // The start props count at the first render only. An empty object opens the sheet for a new
  // number, and resume continues a port.
  const [bringing, setBringing] = useState<OpenedPort | null>(faxStart === 'bring' && admin ? {} : null)
  const inDrawer = bringing ?? interrupted
  const ids = [...own.numbers.map(({ id }) => id), ...ports.map(({ port_id }) => port_id)]
  // While the ports load, the start view waits, unless the wanted id is already listed or, without
  // a wanted id, an own number exists. Otherwise it could settle on the wrong entry.
  const starts = faxStart && !own.error && (!loading || (faxId ? ids.includes(faxId) : own.numbers.length > 0))
  const view = chosen === undefined ? (starts ? startView(props, ids) : null) : chosen
  const viewedId = view === 'get' ? undefined : view?.id
  const listed = { own, admin, ports }
  const close = () => setChosen(null)
  // React needs the same hooks on every render, so all of them must stay above this return.
  if (!showsFaxLines(listed)) return { loading: !own.loaded, section: null, pane: null, openedId: null, close }

  const practice = practiceName || 'your practice'
  const number = own.numbers.find(({ id }) => id === viewedId)
  const port = ports.find(({ port_id }) => port_id === viewedId)
  const movingIn = ports.length > 0
  const pane = number ? (
    <FaxNumberPane
      key={number.id}
      number={number}
      admin={admin}
      practice={practice}
      notice={
        <PortOutNotice
          number={number.phoneNumber}
          portOut={toLinePortOut(number.portOut)}
          stopped={toLinePortOutStopped(number.portOutStopped)}
          admin={admin}
          onAnswer={(id) => onNavigate(`/lines/port-out/${encodeURIComponent(id)}`)}
          onDetails={() => onNavigate(`/lines/fax-move/${encodeURIComponent(number.id)}`)}
        />
      }
      onReleased={close}
    />
  ) : port ? (
    <FaxPortPane
      port={port}
      onContinue={() => setBringing({ resume: port })}
      onCancelled={() => {
        close()
        void reloadTransfers()
      }}
    />
  ) : (
    admin &&
    view === 'get' && (
      <GetFaxNumberPane
        practice={practice}
        first={ids.length === 0}
        onAdded={({ id }) => setChosen({ id })}
        onBring={() => setBringing({})}
      />
    )
  )
  return {
    loading: false,
    section: (
      <>
        <FaxHint session={session} admin={admin} place="lines" movingIn={movingIn} onSetUp={() => setChosen('get')} />
        <FaxLines {...listed} selectedId={viewedId} onOpen={(id) => setChosen({ id })} onAdd={() => setChosen('get')} />
        {inDrawer && (
          <FaxPortSheet
            {...inDrawer}
            onChanged={() => void reloadTransfers()}
            onClose={() => {
              // Both must be cleared: inDrawer falls back to the interrupted port, which would
              // keep the sheet open.
              setBringing(null)
              interruptedPort.set(null)
            }}
          />
        )}
      </>
    ),
    pane,
    openedId: pane ? (viewedId ?? 'get') : null,
    close,
  }
}
