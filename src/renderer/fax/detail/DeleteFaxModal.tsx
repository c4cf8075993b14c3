/*
 * Asks for confirmation and then deletes one fax. A failed deletion stays in the dialog as its
 * error, while a successful one shows a toast and hands over to the caller.
 */
import type { FaxesPageModel } from '#renderer/fax/list/useFaxesPage.ts'
import { FAX_COPY } from '#renderer/fax/model/faxCopy.ts'
import { pagesText } from '#renderer/fax/model/faxWords.ts'
import { useFaxAction } from '#renderer/fax/model/useFaxAction.ts'
import { dropFax } from '#renderer/fax/model/useFaxes.ts'
import type { FaxRecord } from '#shared/practice/fax.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { useToast } from '#ui/useToast.ts'

export interface DeleteFaxModalProps {
  fax: FaxRecord
  page: FaxesPageModel
  onClose: () => void
  onDeleted: () => void
}

export function DeleteFaxModal({ fax, page, onClose, onDeleted }: DeleteFaxModalProps) {
  const toast = useToast()
  const remove = useFaxAction(() => window.kivo.fax.remove(fax.id), {
    inline: true,
    failure: 'Couldn’t delete the fax. Try again.',
    // onClose isn't called here, so onDeleted has to take the user away from the fax. It runs
    // before dropFax, while the fax has not yet been dropped by this dialog.
    onDone() {
      toast.success('Fax deleted')
      onDeleted()
      dropFax(fax.id)
    },
  })
  // The confirmation names a sender for inbound faxes only; for a sent fax it gets null.
  const from = fax.direction === 'inbound' ? page.titleOf(fax) : null
  return (
    <Dialog
      title={FAX_COPY.deleteTitle}
      width={460}
      centered
      closeButton={false}
      busy={remove.busy}
      error={remove.error}
      cancelLabel="Keep it"
      action={{ label: 'Delete fax', danger: true, onClick: remove.run }}
      onClose={onClose}
    >
      <p className="kivo-dialog__text">
        {FAX_COPY.deleteText(pagesText(fax.pages), from, page.practice, page.clientNameOf(fax))}
      </p>
    </Dialog>
  )
}
