import './crumbPage.css'
import type { ReactNode } from 'react'

import { ChevronLeftIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { Page } from './Page.tsx'
import { Toolbar, type ToolbarProps } from './Toolbar.tsx'

export interface CrumbPageProps extends ToolbarProps {
  /** The page that this one belongs to. */
  crumb: string
  onBack: () => void
  children?: ReactNode
}

export function CrumbPage({ crumb, onBack, children, ...toolbar }: CrumbPageProps) {
  return (
    <Page
      header={
        <div className="kivo-crumb-page">
          {/* What led here is gone from the page, and with it the focus. */}
          <LinkButton icon={<ChevronLeftIcon size={16} />} onClick={onBack} autoFocus>
            {crumb}
          </LinkButton>
          <Toolbar {...toolbar} />
        </div>
      }
    >
      {children}
    </Page>
  )
}
