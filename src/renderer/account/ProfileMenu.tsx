/*
 * Draws the account button and, in a Popover, the dialog that holds ProfileMenuPanel. The open
 * state lives here and reaches the panel as an onClose callback. One reading of the clock feeds
 * both the status on the button and the pause shown in the panel, so the two can't disagree within
 * a render. Focus moves into the menu shortly after it opens and goes back to the button when
 * Escape closes it.
 */
import './profileMenu.css'
import { Popover } from 'antd'
import { memo, useEffect, useId, useRef, useState, type KeyboardEvent } from 'react'

import { Avatar } from '#ui/Avatar.tsx'
import { cx } from '#ui/cx.ts'
import { ChevronDownIcon, MoonIcon } from '#ui/icons/icons.ts'
import { useNow } from '#ui/useNow.ts'

import { presence } from './profileCopy.ts'
import { ProfileMenuPanel, type ProfileMenuProps } from './ProfileMenuPanel.tsx'

/**
 * Keyed by the tone that presence() returns; a new tone needs an entry here, or the dot gets no
 * colour class.
 */
const TONE_CLASS = {
  on: 'kivo-profile-menu__dot--on',
  paused: 'kivo-profile-menu__dot--paused',
  quiet: 'kivo-profile-menu__dot--quiet',
}

/** The framework places the menu first; a control outside the window can't take the focus. */
const FOCUS_AFTER_MS = 30

/** The person's own button at the foot of the sidebar, and the menu behind it. New counts above don't draw it again. */
export const ProfileMenu = memo(function ProfileMenu({ collapsed, ...person }: ProfileMenuProps) {
  // The rest object holds the props without collapsed, which is the set that the panel takes from
  // this component.
  const { userName, hasLine, calls } = person
  const [open, setOpen] = useState(false)
  const now = useNow().getTime()
  const button = useRef<HTMLButtonElement>(null)
  const menu = useRef<HTMLDivElement>(null)
  // Links the dialog's aria-labelledby to the paragraph in the panel that shows the name.
  const nameId = useId()
  const status = presence(calls, hasLine, now)

  // Moves the focus to the first button found in the menu. Closing the menu before the delay is
  // over clears the timer, so a quick open and close doesn't pull the focus away.
  useEffect(() => {
    if (!open) return
    const timer = window.setTimeout(
      () => menu.current?.querySelector('button')?.focus({ preventScroll: true }),
      FOCUS_AFTER_MS,
    )
    return () => window.clearTimeout(timer)
  }, [open])

  function closeOnEscape(event: KeyboardEvent) {
    if (event.key !== 'Escape') return
    // React events also bubble out of a popover to its parents in the component tree, so without
    // this a handler further up could act on the same Escape.
    event.stopPropagation()
    setOpen(false)
    // The focused element goes away with the menu, since the popover destroys its hidden content;
    // without this step a keyboard user would lose their place.
    button.current?.focus()
  }

  const content = (
    <div ref={menu} role="dialog" aria-labelledby={nameId} onKeyDown={closeOnEscape}>
      <ProfileMenuPanel {...person} nameId={nameId} now={now} onClose={() => setOpen(false)} />
    </div>
  )

  // The spoken text gives name and status in one sentence, and the visible copies are aria-hidden
  // so that they aren't read twice. When collapsed, the name and status dot are dropped and a
  // pause shows as the moon on the avatar.
  return (
    <Popover
      open={open}
      onOpenChange={setOpen}
      trigger="click"
      placement="topLeft"
      arrow={false}
      destroyOnHidden
      content={content}
      classNames={{ container: 'kivo-profile-menu' }}
    >
      <button
        ref={button}
        type="button"
        className={cx('kivo-profile-menu__button', collapsed && 'kivo-profile-menu__button--rail')}
        aria-haspopup="dialog"
        aria-expanded={open}
      >
        <span className="kivo-spoken">{`${userName}, ${status.text}. Account menu`}</span>
        <span className="kivo-profile-menu__face" aria-hidden>
          <Avatar name={userName} size={32} />
          {collapsed && status.tone === 'paused' && (
            <span className="kivo-profile-menu__moon">
              <MoonIcon size={12} variant="filled" />
            </span>
          )}
        </span>
        {!collapsed && (
          <>
            <span className="kivo-profile-menu__who" aria-hidden>
              <span className="kivo-text-cut kivo-profile-menu__name">{userName}</span>
              <span className="kivo-profile-menu__status">
                <span className={cx('kivo-profile-menu__dot', TONE_CLASS[status.tone])} />
                {status.text}
              </span>
            </span>
            <ChevronDownIcon size={14} />
          </>
        )}
      </button>
    </Popover>
  )
})
