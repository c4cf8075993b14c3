/*
 * Starts from the stored choice, then follows each announced one until the component unmounts.
 */
import { useEffect, useState } from 'react'

import { onAppearanceChange, readAppearance, type AppearanceChoice } from './appearance.ts'

export function useAppearance(): AppearanceChoice {
  const [choice, setChoice] = useState(readAppearance)
  useEffect(() => onAppearanceChange(setChoice), [])
  return choice
}
