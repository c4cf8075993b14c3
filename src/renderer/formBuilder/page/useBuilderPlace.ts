import { useState } from 'react'

import type { Device } from '#shared/formspec/spans.ts'

import type { PaletteTab } from './palette/paletteProps.ts'
import { sidePanels } from './palette/sidePanels.ts'
import {
  railItem,
  railOfSection,
  TAB_OF,
  type BuilderView,
  type RailKey,
  type SettingsSection,
  type SettingsTab,
} from './rail.ts'

function showRightPanel() {
  if (!sidePanels.get().right) sidePanels.set((panels) => ({ ...panels, right: true }))
}

/** Where in the builder the person is: the rail, the view, the selected element and the open settings. */
export function useBuilderPlace() {
  const [place, setPlace] = useState({
    rail: 'questions' as RailKey,
    view: 'form' as BuilderView,
    errorsView: 'errors' as 'errors' | 'send_error',
    mode: 'edit' as 'edit' | 'preview',
    device: 'desktop' as Device,
    selectedId: null as string | null,
    settingsTab: 'form' as SettingsTab,
    open: ['name', 'look'] as readonly SettingsSection[],
    leftTab: 'add' as PaletteTab,
    /** How often something has led to the settings. Each time, the focus follows. */
    reveals: 0,
  })
  type Place = typeof place
  const set = (change: Partial<Place> | ((now: Place) => Partial<Place>)) =>
    setPlace((now) => ({ ...now, ...(change instanceof Function ? change(now) : change) }))

  function goRail(rail: RailKey) {
    const { view, settings } = railItem(rail)
    set((now) => ({
      rail,
      view: rail === 'errors' ? now.errorsView : view,
      selectedId: rail === 'questions' ? now.selectedId : null,
      settingsTab: settings?.tab ?? now.settingsTab,
      open: [...new Set([...now.open, ...(settings?.sections ?? [])])],
    }))
  }

  return {
    ...place,
    set,
    goRail,
    /** Questions are edited in their own place of the rail. */
    select: (selectedId: string | null) => {
      set((now) => ({ selectedId, rail: selectedId === null ? now.rail : 'questions' }))
      if (selectedId !== null) showRightPanel()
    },
    /** Leads to one section of the settings. */
    reveal: (section: SettingsSection) => {
      goRail(railOfSection(section))
      set((now) => ({
        settingsTab: TAB_OF[section],
        open: [...new Set([...now.open, section])],
        reveals: now.reveals + 1,
      }))
      showRightPanel()
    },
    toggle: (section: SettingsSection) =>
      set(({ open }) => ({
        open: open.includes(section) ? open.filter((one) => one !== section) : [...open, section],
      })),
  }
}
