import { Select } from 'antd'

interface DeviceSelectProps {
  label: string
  /** The choices that are no device, such as the computer's default. */
  fixed: { value: string; label: string }[]
  /** Undefined until they are read. */
  devices: string[] | undefined
  value: string
  onChange: (value: string) => void
}

/** A chosen device that is unplugged is no longer offered, but stays chosen for when it returns. */
export function DeviceSelect({ label, fixed, devices, value, onChange }: DeviceSelectProps) {
  const options = [...fixed, ...(devices ?? []).map((name) => ({ value: name, label: name }))]
  const unplugged = devices !== undefined && !options.some((option) => option.value === value)
  return (
    <Select
      className="kivo-sounds__device"
      aria-label={label}
      options={options}
      popupMatchSelectWidth={false}
      labelRender={(chosen) => (unplugged ? `Not connected: ${value}` : (chosen.label ?? value))}
      value={value}
      onChange={onChange}
    />
  )
}
