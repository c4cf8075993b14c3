import { useEffect, useState } from 'react'

import { unsavedWork } from './unsavedWork.ts'

/** After a sign-in has run out, what the person left waits for them. Whoever else signs in should know that it goes. */
export function LeftHere() {
  const [losing, setLosing] = useState('')
  useEffect(() => {
    let wanted = true
    void unsavedWork().then((left) => wanted && setLosing(left))
    return () => {
      wanted = false
    }
  }, [])
  if (!losing) return null
  return (
    <p className="kivo-text-warning" role="status">
      Signing in with another account, or to another practice, deletes what the last person left here: {losing}.
    </p>
  )
}
