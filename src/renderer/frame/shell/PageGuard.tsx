import { Component, type ReactNode } from 'react'

import { Banner } from '#ui/Banner.tsx'

/** Keeps a page that breaks from taking the shell, and a running call, with it. */
export class PageGuard extends Component<{ children: ReactNode }, { broken: boolean }> {
  override state = { broken: false }

  static getDerivedStateFromError() {
    return { broken: true }
  }

  override render() {
    if (!this.state.broken) return this.props.children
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
