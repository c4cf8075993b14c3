/*
 * Shows a fax's pages with the actions that need them: forward, download, print and a menu of
 * rarer ones. Before that it settles whether there is anything to show, in a fixed order: no file,
 * a file that failed to open, a file still opening. Download works from the fax's id in the main
 * process, while print and forward use the document already opened here.
 */
import { useAction } from '#renderer/data/saving/useAction.ts'
import { Line } from '#renderer/fax/FaxPane.tsx'
import { FAX_COPY } from '#renderer/fax/model/faxCopy.ts'
import { labelWords, pagesText } from '#renderer/fax/model/faxWords.ts'
import { useFaxAction } from '#renderer/fax/model/useFaxAction.ts'
import { FaxPages } from '#renderer/fax/pdf/FaxPages.tsx'
import { pageImages, type PdfDoc } from '#renderer/fax/pdf/pdfRenderer.ts'
import { faxClientOf, openSendFax } from '#renderer/fax/send/openSendFax.ts'
import { isSending, MAX_PRINT_PAGES } from '#shared/practice/fax.ts'
import { dots } from '#shared/values/words.ts'
import { DownloadIcon, PrinterIcon, SendIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { RowMenu } from '#ui/RowMenu.tsx'
import { PageLoading } from '#ui/states/PageLoading.tsx'
import { useToast } from '#ui/useToast.ts'

import type { FaxDetailModel } from './useFaxDetail.ts'
import type { FaxFile } from './useFaxFile.ts'

interface PageAreaProps {
  detail: FaxDetailModel
  file: FaxFile
  onDelete: () => void
}

/**
 * Refuses before drawing any page when there is no document or it is over the page limit, so a
 * long fax doesn't get turned into images for nothing.
 */
async function printDoc(doc: PdfDoc | null) {
  if (!doc || doc.numPages > MAX_PRINT_PAGES) return { ok: false }
  return window.kivo.fax.print(await pageImages(doc, 'print'))
}

export function PageArea({ detail, file: { pdf, error, retry }, onDelete }: PageAreaProps) {
  const { fax, page, client } = detail
  const toast = useToast()
  const download = useFaxAction(() => window.kivo.fax.download(fax.id), {
    failure: 'Couldn’t download it. Try again.',
    // An answer without saved shows no toast, as no file was written.
    onDone: ({ saved }) => saved && toast.success('Fax downloaded'),
  })
  // A rejection while drawing or printing becomes the same answer as a refusal, so both lead to
  // the advice to download the fax.
  const print = useAction((doc: PdfDoc | null) => printDoc(doc).catch(() => ({ ok: false })), {
    failure: 'Couldn’t print the fax. Download it and print from another app.',
  })

  if (!fax.hasFile) return <p>{FAX_COPY.noFile}</p>
  // Checked before the missing pdf, or a failed file would look as if it were still loading. A
  // locked fax gets no retry link.
  if (error) {
    return (
      <Line>
        <span role="alert">{error}</span>
        {!fax.locked && <LinkButton onClick={retry}>Try again</LinkButton>}
      </Line>
    )
  }
  if (!pdf) return <PageLoading>Opening the fax</PageLoading>

  const inbound = fax.direction === 'inbound'
  const title = page.titleOf(fax)
  const forward = () =>
    openSendFax({
      docs: [{ pdf, name: dots(labelWords(fax), title), sub: pagesText(fax.pages) }],
      client: client && faxClientOf(client),
    })
  // Entries that don't apply stay in the array as falsy values. An unfinished inbound fax without
  // a client, seen by someone who isn't an admin, leaves nothing but those, and the check below
  // then hides the menu. Deleting stays visible but disabled while the fax is being sent.
  const more = [
    client && { label: FAX_COPY.openContact, onSelect: detail.openClient },
    !inbound &&
      !isSending(fax) && { label: `${FAX_COPY.changeNumber}…`, onSelect: () => page.sendAgain.run(fax, true) },
    inbound && detail.done && { label: 'Mark as not done', onSelect: () => detail.markDone(false) },
    page.admin && { label: 'Delete fax…', danger: true, disabled: isSending(fax), onSelect: onDelete },
  ]

  return (
    <FaxPages
      pdf={pdf}
      width={inbound ? 520 : 480}
      label={`${title}, fax pages`}
      actions={(doc) => (
        <>
          {inbound && (
            <LinkButton icon={<SendIcon size={16} />} onClick={forward}>
              {FAX_COPY.forward}
            </LinkButton>
          )}
          <LinkButton icon={<DownloadIcon size={16} />} onClick={() => download.run()}>
            {FAX_COPY.download}
          </LinkButton>
          <LinkButton
            icon={<PrinterIcon size={16} />}
            disabled={!doc || print.busy || detail.busy}
            onClick={() => print.run(doc)}
          >
            {FAX_COPY.print}
          </LinkButton>
          {more.some(Boolean) && <RowMenu label="More actions" items={more} />}
        </>
      )}
    />
  )
}
