/*
 * Asks which version wins when the form was published elsewhere in the meantime. The dialog only
 * reports the answer through onChoose; publishing, opening the other version and closing are left
 * to its caller.
 */
import { Button } from 'antd'

import { Dialog } from '#ui/dialogs/Dialog.tsx'

/**
 * Null is no decision: Cancel and closing the dialog both give it.
 */
export type NewerVersionChoice = 'mine' | 'theirs' | null

/** Someone published the form after these changes were begun. */
export const NewerVersionDialog = ({ onChoose }: { onChoose: (choice: NewerVersionChoice) => void }) => (
  <Dialog
    title="Replace the published form?"
    onClose={() => onChoose(null)}
    footer={
      <>
        <Button onClick={() => onChoose(null)}>Cancel</Button>
        <Button onClick={() => onChoose('theirs')}>Open that version</Button>
        <Button type="primary" danger onClick={() => onChoose('mine')}>
          Publish mine
        </Button>
      </>
    }
  >
    <p>
      This form was published again after you started these changes, from another computer or by a colleague. Publishing
      replaces that version with yours. If you open that version instead, Undo brings your changes back until you sign
      out or quit.
    </p>
  </Dialog>
)
