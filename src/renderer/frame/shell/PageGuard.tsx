import { Component, type ReactNode } from 'react'

import { Banner } from '#ui/Banner.tsx'

interface PageGuardProps {
  children: ReactNode
  /** Stands in place of what broke; without it, words and a button that tries again. */
  instead?: ReactNode
}

/** Keeps a page that breaks from taking the shell, and a running call, with it. */
export class PageGuard extends Component<PageGuardProps, { broken: boolean }> {
  override state = { broken: false }

  static getDerivedStateFromError() {
    return { broken: true }
  }

  override render() {
    if (!this.state.broken) return this.props.children
    if (this.props.instead !== undefined) return this.props.instead
    return (
      <div className="kivo-shell__broken">
        <Banner
          tone="urgent"
          title="This page stopped working"
          action="Try again"
          onAction={() => this.setState({ broken: false })}
        >
          The rest of Kivo goes on. If it happens again, write to support from Help.
        </Banner>
      </div>
    )
  }
}
