/*
 * Groups settings under an optional heading, which also names the section for screen readers. The
 * description belongs to the head, so it shows only together with a title or an action.
 */
import './settingsSection.css'
import { useId, type ReactNode } from 'react'

export interface SettingsSectionProps {
  title?: ReactNode
  description?: ReactNode
  action?: ReactNode
  children?: ReactNode
}

export function SettingsSection({ title, description, action, children }: SettingsSectionProps) {
  // Unique to each instance, so several sections on a page don't share a heading id.
  const titleId = useId()
  return (
    <section className="kivo-settings-section" aria-labelledby={title ? titleId : undefined}>
      {(title || action) && (
        <div className="kivo-settings-section__head">
          <div className="kivo-settings-section__words">
            {title && (
              <h2 id={titleId} className="kivo-text-heading">
                {title}
              </h2>
            )}
            {description && <p className="kivo-text-quiet kivo-settings-section__desc">{description}</p>}
          </div>
          {action}
        </div>
      )}
      {children}
    </section>
  )
}
