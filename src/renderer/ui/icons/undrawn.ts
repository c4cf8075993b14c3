// Stands in for the icons that aren't drawn yet; it goes with the last of them.
export const undrawn = {
  outline: 'M5 8a3 3 0 0 1 3-3M16 5a3 3 0 0 1 3 3M19 16a3 3 0 0 1-3 3M8 19a3 3 0 0 1-3-3',
  filled: 'M5 5h14v14H5z',
}
