/*
 * Explains in a dialog how to set up the phone app, naming the email to sign in with; it keeps no
 * state, so closing and going to the devices are the caller's work.
 */
import { Dialog } from '#ui/dialogs/Dialog.tsx'

interface PhoneAppHelpProps {
  email: string
  onClose: () => void
  onDevices: () => void
}

export const PhoneAppHelp = ({ email, onClose, onDevices }: PhoneAppHelpProps) => (
  <Dialog
    title="Get Kivo on your phone"
    onClose={onClose}
    cancelLabel="Close"
    action={{ label: 'See your devices', onClick: onDevices }}
  >
    <ol className="kivo-first-run__steps">
      <li>Install Kivo from the App Store or Google Play.</li>
      <li>
        Sign in as <strong>{email}</strong>.
      </li>
      <li>Approve the phone on this computer when Kivo asks, so that it can open your calls and texts.</li>
    </ol>
  </Dialog>
)
