import type { Ref } from 'react'

export interface FileChooserProps {
  /** A button opens the chooser with this element's `click`. */
  ref: Ref<HTMLInputElement>
  accept: string
  multiple?: boolean
  onChoose: (file: File, ...more: File[]) => void
}

/** The system's dialog for choosing files. It takes no place on the page. */
export const FileChooser = ({ onChoose, ...input }: FileChooserProps) => (
  <input
    {...input}
    type="file"
    hidden
    onChange={({ target }) => {
      const [file, ...more] = target.files ?? []
      // The browser reports no change when the same file is chosen again.
      target.value = ''
      if (file) onChoose(file, ...more)
    }}
  />
)
