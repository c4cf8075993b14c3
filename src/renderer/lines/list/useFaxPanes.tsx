import { useState } from 'react'

import { useFaxNumbers } from '#renderer/fax/model/faxHooks.ts'
import { FaxHint } from '#renderer/fax/numbers/FaxHint.tsx'
import { FaxNumberPane } from '#renderer/fax/numbers/FaxNumberPane.tsx'
import { FaxSection, showsFaxSection, type FaxView } from '#renderer/fax/numbers/FaxSection.tsx'
import { GetFaxNumberPane } from '#renderer/fax/numbers/GetFaxNumberPane.tsx'
import type { PageProps } from '#renderer/frame/shell/feature.ts'

/** The fax numbers on the lines page: their section of the list, and the pane of whichever is chosen. */
export function useFaxPanes({ session, admin, practiceName, faxStart }: PageProps<'LinesPage'>) {
  const own = useFaxNumbers()
  const [chosen, setChosen] = useState<FaxView>()
  const [first] = own.numbers
  const startView: FaxView = faxStart === 'number' && first ? { kind: 'number', id: first.id } : { kind: 'get' }
  const view = chosen === undefined ? (faxStart && !own.error ? startView : null) : chosen
  const listed = { own, admin, ports: [] }
  if (!showsFaxSection(listed)) return { section: null, pane: null }

  const practice = practiceName || 'your practice'
  const number = own.numbers.find(({ id }) => id === view?.id)
  return {
    section: (
      <>
        <FaxHint session={session} admin={admin} place="lines" onSetUp={() => setChosen({ kind: 'get' })} />
        <FaxSection {...listed} view={view} onView={setChosen} />
      </>
    ),
    pane: number ? (
      <FaxNumberPane
        key={number.id}
        number={number}
        admin={admin}
        practice={practice}
        onReleased={() => setChosen(null)}
      />
    ) : (
      admin &&
      view?.kind === 'get' && (
        <GetFaxNumberPane practice={practice} first={!first} onAdded={({ id }) => setChosen({ kind: 'number', id })} />
      )
    ),
  }
}
