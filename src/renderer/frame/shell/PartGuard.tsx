import { App } from 'antd'
import { Component, Suspense, useEffect, useEffectEvent, useId, type ReactNode } from 'react'

import { LinkButton } from '#ui/LinkButton.tsx'

interface PartGuardProps {
  /** What the person loses when it breaks: "The dialer". */
  label: string
  children: ReactNode
  /** Drawn in place of the children while they are broken. */
  instead?: ReactNode
}

/** The error boundary of one mounted part, so that a broken fax dialog can't take the dialer, and 911, with it. */
export class PartGuard extends Component<PartGuardProps, { broken: boolean }> {
  override state = { broken: false }

  static getDerivedStateFromError() {
    return { broken: true }
  }

  override render() {
    const { label, children, instead } = this.props
    if (!this.state.broken) return <Suspense>{children}</Suspense>
    return (
      <>
        {instead}
        <BrokenNotice label={label} onRetry={() => this.setState({ broken: false })} />
      </>
    )
  }
}

/** Most parts have no place of their own on the screen, so the failure is told in a corner of the window. */
function BrokenNotice({ label, onRetry }: { label: string; onRetry: () => void }) {
  const { notification } = App.useApp()
  const key = useId()
  const retry = useEffectEvent(onRetry)
  useEffect(() => {
    notification.error({
      key,
      title: `${label} stopped working`,
      description: 'The rest of Kivo keeps working. If it happens again, write to support from Help.',
      actions: <LinkButton onClick={() => retry()}>Try again</LinkButton>,
      placement: 'bottomRight',
      duration: 0,
    })
    return () => notification.destroy(key)
  }, [notification, key, label])
  return null
}
