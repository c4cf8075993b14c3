/*
 * Lays out the fax page as a list beside the opened fax or office, with the tab and the opened id
 * read from the address. useFaxesPage supplies the data and a state that decides whether the list
 * can show at all. Choosing something else goes through onNavigate, and the new address then
 * selects the detail. Only the office dialog lives in local state, so it isn't part of the
 * address.
 */
import './faxesPage.css'
import { useEffect, useEffectEvent, useState } from 'react'

import type { PageProps } from '#renderer/frame/shell/feature.ts'
import { faxRoute, type FaxContact } from '#shared/practice/fax.ts'
import { FaxIcon } from '#ui/icons/icons.ts'
import { NothingChosen } from '#ui/page/DetailPane.tsx'
import { ListDetailLayout } from '#ui/page/ListDetailLayout.tsx'
import { SpineDoneProvider } from '#ui/spine/SpineDoneProvider.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'
import { useMounted } from '#ui/useMounted.ts'

import { FaxDetail } from './detail/FaxDetail.tsx'
import { FaxList } from './list/FaxList.tsx'
import { faxPath, tabPath } from './list/faxPath.ts'
import { NoNumber } from './list/NoNumber.tsx'
import { useFaxesPage } from './list/useFaxesPage.ts'
import { FAX_COPY } from './model/faxCopy.ts'
import { reloadFaxes } from './model/useFaxes.ts'
import { FaxContactDetail } from './offices/FaxContactDetail.tsx'
import { FaxContactModal, type EditedOffice } from './offices/FaxContactModal.tsx'
import { preparePdf } from './pdf/pdfRenderer.ts'
import { openSendFax, takeFaxStart } from './send/openSendFax.ts'

export function FaxesPage(props: PageProps<'FaxesPage'>) {
  const { subPath, admin, onNavigate } = props
  const { tab, id, send } = faxPath(subPath)
  const page = useFaxesPage(props, tab)
  const { state, faxes, own } = page
  // Null keeps the dialog closed. An empty object opens it for a new office, one with prefill
  // starts from a fax's sender, and one with contact edits an existing office.
  const [editing, setEditing] = useState<EditedOffice | null>(null)
  // Saving can finish after the person has left the page, and openTab asks this before it
  // navigates.
  const isMounted = useMounted()

  // The address then forgets it, or the dialog would open again after every lock.
  const answerSendRoute = useEffectEvent(() => {
    // Takes the waiting start values if there are any, and otherwise opens the dialog blank.
    openSendFax(takeFaxStart() ?? {})
    onNavigate('/faxes')
  })
  // Depends on send alone. The effect event reads the latest onNavigate, so a new callback from
  // the parent doesn't open the dialog again.
  useEffect(() => {
    if (send) answerSendRoute()
  }, [send])

  // Starts preparing the PDF renderer once the list is showing, before a fax is opened, and not at
  // all while the page has no number or failed to load.
  useEffect(() => {
    if (state === 'list') preparePdf()
  }, [state])

  // Without usable numbers there is nothing to list, so these two states replace the whole layout.
  // Retrying reloads both the own numbers and the faxes.
  if (state === 'nonumber' || state === 'numbers-error') {
    return (
      <div className="kivo-faxes-page__whole">
        <h1>{FAX_COPY.title}</h1>
        {state === 'nonumber' ? (
          <NoNumber admin={admin} onNavigate={onNavigate} />
        ) : (
          <LoadError
            what="fax numbers"
            title={FAX_COPY.numbersErrorTitle}
            text={FAX_COPY.numbersErrorText}
            onRetry={() => Promise.all([own.reload(), faxes.reload()])}
          />
        )}
      </div>
    )
  }

  // The id is looked up among the items of the current tab's kind, so at most one of fax and
  // office is set. An id that matches nothing leaves both undefined, and the pane falls back to
  // its placeholder.
  const fax = tab === 'contacts' ? undefined : faxes.items.find((one) => one.id === id)
  const office = tab === 'contacts' ? page.offices.items.find((one) => one.id === id) : undefined

  /** Whoever has opened another page while a change was being saved stays there. */
  const openTab = (...at: Parameters<typeof tabPath>) => void (isMounted() && onNavigate(tabPath(...at)))

  // Serves both saving and deleting. With a saved office its detail opens, and without one the
  // address goes back to the bare contacts tab. The faxes are reloaded even if the person has left
  // the page meanwhile, since openTab guards just the navigation.
  function afterOfficeChanged(saved?: FaxContact) {
    setEditing(null)
    openTab('contacts', saved?.id)
    void reloadFaxes()
  }

  return (
    <SpineDoneProvider>
      <ListDetailLayout
        listLabel={tab === 'contacts' ? FAX_COPY.contacts : FAX_COPY.title}
        openedId={(fax ?? office)?.id}
        onBack={() => openTab(tab)}
        list={<FaxList page={page} tab={tab} selected={id} onAddOffice={() => setEditing({})} />}
        detail={
          <div className="kivo-faxes-page__detail">
            {fax ? (
              <FaxDetail
                fax={fax}
                page={page}
                onSaveSender={(prefill) => setEditing({ prefill })}
                onDeleted={() => openTab(tab)}
              />
            ) : office ? (
              <FaxContactDetail
                contact={office}
                page={page}
                onEdit={() => setEditing({ contact: office })}
                onOpenFax={(one) => onNavigate(faxRoute(one))}
              />
            ) : (
              state === 'list' && <NothingOpen tab={tab} empty={page.shown.length === 0} />
            )}
          </div>
        }
      />
      {editing && (
        <FaxContactModal
          {...editing}
          practice={page.practice}
          admin={admin}
          onClose={() => setEditing(null)}
          onSaved={afterOfficeChanged}
          onDeleted={afterOfficeChanged}
        />
      )}
    </SpineDoneProvider>
  )
}

/**
 * Chooses the placeholder for the detail pane. The advice about sending records appears when a tab
 * other than contacts and sent has nothing to show. An empty sent tab keeps the ordinary prompt to
 * pick a fax.
 */
function NothingOpen({ tab, empty }: { tab: string; empty: boolean }) {
  const icon = <FaxIcon size={22} />
  if (tab === 'contacts') return <NothingChosen icon={icon} title={FAX_COPY.fcPick} />
  if (tab === 'sent' || !empty) return <NothingChosen icon={icon} title={FAX_COPY.pick} text={FAX_COPY.pickText} />
  const text = (
    <>
      Open the client and choose <b>Send fax</b>, so the fax and its delivery confirmation land in their story. Send a
      fax (above) works for anything else.
    </>
  )
  return <NothingChosen icon={icon} title={FAX_COPY.sendingRecordsTitle} text={text} />
}
