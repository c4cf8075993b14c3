import './avatar.css'
import { cx } from './cx.ts'
import { PersonIcon } from './icons/icons.ts'

/** First letters of the first and the last word that has any, so that "(555) reception" is an R. */
export function avatarInitials(name: string | null | undefined): string {
  const letters = (name ?? '').split(/\s+/).flatMap((word) => /\p{L}/u.exec(word)?.[0] ?? [])
  return ((letters[0] ?? '') + (letters.length > 1 ? letters.at(-1) : '')).toUpperCase()
}

const TONE_CLASS = { ink: 'kivo-avatar--ink', soft: 'kivo-avatar--soft' }

export interface AvatarProps {
  name: string
  src?: string | null | undefined
  size?: number
  tone?: 'ink' | 'soft'
  /** Replaces the background of the tone "ink". */
  color?: string | undefined
}

export function Avatar({ name, src, size = 32, tone = 'ink', color }: AvatarProps) {
  const initials = avatarInitials(name)
  const style = { width: size, height: size, fontSize: Math.round(size * 0.38), ...(color && { background: color }) }
  return (
    <span className={cx('kivo-avatar', TONE_CLASS[tone])} style={style} role="img" aria-label={name}>
      {src ? <img src={src} alt="" /> : initials || <PersonIcon size={Math.round(size * 0.46)} variant="filled" />}
    </span>
  )
}
