/*
 * Builds changed copies of a packet's item list, renumbering `order_index` from 0 each time so it
 * always matches the position in the array.
 */
import type { PacketItem } from '#shared/forms/packets.ts'

const renumbered = (items: Omit<PacketItem, 'order_index'>[]): PacketItem[] =>
  items.map((item, order_index) => ({ ...item, order_index }))

/**
 * `to` is the place in the finished list: moving 0 to 2 in A, B, C first leaves B, C, then gives
 * B, C, A.
 */
export const moveItem = (items: PacketItem[], from: number, to: number) =>
  renumbered(items.toSpliced(from, 1).toSpliced(to, 0, ...items.slice(from, from + 1)))

export const addItem = (items: PacketItem[], form_id: string) => renumbered([...items, { form_id, required: true }])

export const removeItem = (items: PacketItem[], formId: string) =>
  renumbered(items.filter((item) => item.form_id !== formId))

export const setRequired = (items: PacketItem[], formId: string, required: boolean) =>
  renumbered(items.map((item) => (item.form_id === formId ? { ...item, required } : item)))
