import './photoViewer.css'
import { Dialog } from '#ui/dialogs/Dialog.tsx'

/** One photo, as large as the window allows. */
export function PhotoViewer({ src, name, onClose }: { src: string; name: string; onClose: () => void }) {
  return (
    <Dialog title={name} className="kivo-photo-viewer" width="fit-content" centered onClose={onClose}>
      <img className="kivo-photo-viewer__photo" src={src} alt={name} />
    </Dialog>
  )
}
