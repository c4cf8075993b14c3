import { Component, type ReactNode } from 'react'

import { Banner } from '#ui/Banner.tsx'

interface PageGuardProps {
  children: ReactNode
  /** A page that broke at one path may well work at another. */
  path?: string
}

/** Keeps a page that breaks from taking the shell, and a running call, with it. */
export class PageGuard extends Component<PageGuardProps, { broken: boolean; path?: string | undefined }> {
  override state = { broken: false, path: this.props.path }

  static getDerivedStateFromProps({ path }: PageGuardProps, before: { path?: string | undefined }) {
    return path === before.path ? null : { broken: false, path }
  }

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
