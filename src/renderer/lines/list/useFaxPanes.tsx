import { useState } from 'react'

import { useFaxNumbers } from '#renderer/fax/model/faxHooks.ts'
import { FaxHint } from '#renderer/fax/numbers/FaxHint.tsx'
import { FaxNumberPane } from '#renderer/fax/numbers/FaxNumberPane.tsx'
import { FaxPortPane } from '#renderer/fax/numbers/FaxPortPane.tsx'
import { useFaxPorts } from '#renderer/fax/numbers/faxPorts.ts'
import { FaxPortSheet } from '#renderer/fax/numbers/FaxPortSheet.tsx'
import { FaxSection, showsFaxSection, type FaxView } from '#renderer/fax/numbers/FaxSection.tsx'
import { GetFaxNumberPane } from '#renderer/fax/numbers/GetFaxNumberPane.tsx'
import type { PageProps } from '#renderer/frame/shell/feature.ts'
import { interruptedPort, useInterruptedPort, type OpenedPort } from '#renderer/porting/flow/interruptedPort.ts'
import { PortOutNotice } from '#renderer/porting/out/PortOutNotice.tsx'
import { reloadTransfers } from '#renderer/porting/useTransfers.ts'
import type { FaxNumber } from '#shared/fax.ts'
import type { PortRecord } from '#shared/porting.ts'
import { toLinePortOut, toLinePortOutStopped } from '#shared/portOut.ts'

type Props = PageProps<'LinesPage'>

function startView(start: Props['faxStart'], number: FaxNumber | undefined, port: PortRecord | undefined): FaxView {
  if (start === 'number' && number) return { kind: 'number', id: number.id }
  if (start === 'number' && port) return { kind: 'port', id: port.port_id }
  return { kind: 'get' }
}

/** The fax numbers on the lines page: their section of the list, and the pane of whichever is chosen. */
export function useFaxPanes({ session, admin, practiceName, faxStart, onNavigate }: Props) {
  const own = useFaxNumbers()
  const { ports, loading } = useFaxPorts(admin)
  const [chosen, setChosen] = useState<FaxView>()
  const interrupted = useInterruptedPort(ports)
  const [bringing, setBringing] = useState<OpenedPort | null>(faxStart === 'bring' && admin ? {} : null)
  const inDrawer = bringing ?? interrupted
  const [first] = own.numbers
  const starts = faxStart && !own.error && (first || !loading)
  const view = chosen === undefined ? (starts ? startView(faxStart, first, ports[0]) : null) : chosen
  const listed = { own, admin, ports }
  if (!showsFaxSection(listed)) return { loading: !own.loaded, section: null, pane: null }

  const practice = practiceName || 'your practice'
  const number = own.numbers.find(({ id }) => id === view?.id)
  const port = ports.find(({ port_id }) => port_id === view?.id)
  const movingIn = ports.length > 0
  return {
    loading: false,
    section: (
      <>
        <FaxHint
          session={session}
          admin={admin}
          place="lines"
          movingIn={movingIn}
          onSetUp={() => setChosen({ kind: 'get' })}
        />
        <FaxSection {...listed} view={view} onView={setChosen} />
        {inDrawer && (
          <FaxPortSheet
            {...inDrawer}
            onChanged={() => void reloadTransfers()}
            onClose={() => {
              setBringing(null)
              interruptedPort.set(null)
            }}
          />
        )}
      </>
    ),
    pane: number ? (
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
        onReleased={() => setChosen(null)}
      />
    ) : port ? (
      <FaxPortPane
        port={port}
        onContinue={() => setBringing({ resume: port })}
        onCancelled={() => {
          setChosen(null)
          void reloadTransfers()
        }}
      />
    ) : (
      admin &&
      view?.kind === 'get' && (
        <GetFaxNumberPane
          practice={practice}
          first={!first && !movingIn}
          onAdded={({ id }) => setChosen({ kind: 'number', id })}
          onBring={() => setBringing({})}
        />
      )
    ),
  }
}
