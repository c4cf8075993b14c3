import './clientWarning.css'
import { AlertTriangleIcon } from '#ui/icons/icons.ts'

export const UNCHECKED = 'Kivo couldn’t check whether this is a saved contact.'

/** Beside whatever blocks a number that may be a client's. */
export const ClientWarning = ({ lead }: { lead: string }) => (
  <p className="kivo-client-warning">
    <AlertTriangleIcon size={18} />
    <span>
      <strong>{lead}</strong> If they’re a client, blocking means their calls hang up before ringing anyone, even in a
      crisis.
    </span>
  </p>
)
