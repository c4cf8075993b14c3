/*
 * Wraps antd and the application's own controls in small components that the gate's screens
 * receive as their `ui` prop. Handlers get plain values, such as a text or a boolean, instead of
 * DOM events, and looks are passed to the stylesheet through classes and data attributes. The
 * wrappers keep no state of their own: values and open flags come from the screen. `ScreenKit` is
 * derived from the object, so changing a member here changes what the screens are type-checked
 * against.
 */
import './gateScreenKit.css'
import { Alert, Button, Checkbox, Divider, Input, QRCode } from 'antd'
import type { ReactNode } from 'react'

import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { CheckCircleIcon, DownloadIcon, LockIcon, ShieldIcon } from '#ui/icons/icons.ts'
import { RadioCardGroup, type RadioCardGroupProps } from '#ui/RadioCardGroup.tsx'

import { CodeInput } from './CodeInput.tsx'

/**
 * The keys are the names that `Icon` accepts; another name finds nothing and leaves its box empty.
 */
const ICON_MAP = new Map([
  ['check', CheckCircleIcon],
  ['shield', ShieldIcon],
  ['download', DownloadIcon],
  ['lock', LockIcon],
])

interface Content {
  children?: ReactNode
}

interface ButtonProps extends Content {
  onClick?: () => void
  primary?: boolean
  block?: boolean
  loading?: boolean
  disabled?: boolean
  size?: string
  href?: string
}

/**
 * `label` is set as the accessible name only and isn't drawn, so a screen that wants a visible
 * caption adds its own `Text`.
 */
interface InputProps {
  label: string
  value: string
  onChange: (text: string) => void
  placeholder?: string
  autoFocus?: boolean
  onSubmit?: () => void
  disabled?: boolean
}

interface TextProps extends Content {
  secondary?: boolean
  strong?: boolean
  danger?: boolean
  size?: string
  align?: 'start' | 'center'
}

/**
 * Narrows a free string to the sizes in use: 'small' and 'large' pass, while undefined or any
 * other text gives 'medium'.
 */
const sizeOf = (size: string | undefined) => (size === 'small' || size === 'large' ? size : 'medium')

/** The desktop's controls for the screens of the onboarding gate, which know no others. */
export const gateScreenKit = {
  // Inside the wrapper `Button` means the antd import, not this property, so it doesn't call
  // itself; the same goes for the other members that share a name with an import. `onClick` and
  // `href` are added only when given, and the click event is not handed on. A link opens in a new
  // window without access to this one.
  Button: ({
    children,
    onClick,
    primary = false,
    block = false,
    loading = false,
    disabled = false,
    size,
    href,
  }: ButtonProps) => (
    <Button
      type={primary ? 'primary' : 'default'}
      block={block}
      loading={loading}
      disabled={disabled}
      size={sizeOf(size)}
      {...(onClick && { onClick: () => onClick() })}
      {...(href && { href, target: '_blank', rel: 'noopener noreferrer' })}
    >
      {children}
    </Button>
  ),

  // Controlled: the text changes only if `onChange` leads to a new `value`. Enter does nothing
  // when there is no `onSubmit`.
  Input: ({ label, value, onChange, placeholder, autoFocus = false, onSubmit, disabled = false }: InputProps) => (
    <Input
      size="large"
      aria-label={label}
      value={value}
      placeholder={placeholder}
      autoFocus={autoFocus}
      disabled={disabled}
      onChange={({ target }) => onChange(target.value)}
      onPressEnter={() => onSubmit?.()}
    />
  ),

  Checkbox: ({ checked, onChange, children }: Content & { checked: boolean; onChange: (checked: boolean) => void }) => (
    <Checkbox
      className="kivo-gate-screen-kit__checkbox"
      checked={checked}
      onChange={({ target }) => onChange(target.checked)}
    >
      {children}
    </Checkbox>
  ),

  CodeInput,

  /** Cards of which one is chosen. */
  Choice: <Value extends string>(props: RadioCardGroupProps<Value>) => <RadioCardGroup {...props} />,

  // `danger` wins when `secondary` is set as well, because a text has a single tone.
  Text: ({ children, secondary = false, strong = false, danger = false, size, align = 'start' }: TextProps) => (
    <div
      className="kivo-gate-screen-kit__text"
      data-tone={danger ? 'danger' : secondary ? 'secondary' : 'plain'}
      data-size={sizeOf(size)}
      data-strong={strong}
      data-align={align}
    >
      {children}
    </div>
  ),

  Title: ({
    children,
    level = 3,
    align = 'start',
  }: Content & { level?: 1 | 2 | 3 | 4; align?: 'start' | 'center' }) => {
    // The capital letter makes JSX read this as a variable, not as a tag name, and `as const`
    // keeps the type to real headings: level 3 gives 'h3'.
    const Heading = `h${level}` as const
    return (
      <Heading className="kivo-gate-screen-kit__title" data-align={align}>
        {children}
      </Heading>
    )
  },

  // `role="alert"` lets screen readers announce a message that appears after a submit.
  Alert: ({ message, type }: { message: string; type: 'error' | 'info' | 'success' | 'warning' }) => (
    <Alert title={message} type={type} showIcon role="alert" />
  ),

  QRCode: ({ value, size = 200 }: { value: string; size?: number }) => (
    <div className="kivo-gate-screen-kit__centred" role="img" aria-label="QR code">
      {/* Dark on light with the standard's margin: phones can't read it otherwise. */}
      <QRCode value={value} size={size} bordered={false} color="#000000" bgColor="#ffffff" marginSize={4} />
    </div>
  ),

  /** `color` is one of the palette's. */
  Icon: ({ name, size = 24, color }: { name: string; size?: number; color?: string }) => {
    // Undefined for an unknown name, so the check below is needed; rendering undefined as a
    // component would throw.
    const Drawn = ICON_MAP.get(name)
    return (
      <div className="kivo-gate-screen-kit__centred" {...(color && { style: { color: `var(--kivo-${color})` } })}>
        {Drawn && <Drawn size={size} />}
      </div>
    )
  },

  Modal: ({ open, onClose, title, children }: Content & { open: boolean; onClose: () => void; title: string }) => (
    <Dialog open={open} title={title} width={800} onClose={onClose}>
      {children}
    </Dialog>
  ),

  ScreenLayout: ({ children }: Content) => <div className="kivo-gate-screen-kit__layout">{children}</div>,

  // A number in a React style means pixels, so the card grows to 480px by default and can still
  // shrink in a narrow window.
  Card: ({ children, maxWidth = 480 }: Content & { maxWidth?: number }) => (
    <div className="kivo-gate-screen-kit__card" style={{ maxWidth }}>
      {children}
    </div>
  ),

  Spacer: ({ size = 16 }: { size?: number }) => <div style={{ height: size }} />,

  Divider: ({ text }: { text?: string }) => <Divider>{text}</Divider>,
}

export type ScreenKit = typeof gateScreenKit
