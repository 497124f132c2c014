import styles from './PersonaAvatar.module.css'

interface PersonaAvatarProps {
  persona: { name: string; color?: string; initials?: string; portrait?: string }
  /** In pixels. */
  size: number
}

const DEFAULT_COLOR = '#34a98a'

/** A round portrait, or else the initials. The name stands beside it. */
export function PersonaAvatar({ persona, size }: PersonaAvatarProps) {
  const { name, color = DEFAULT_COLOR, initials, portrait } = persona
  const box = { width: size, height: size }
  if (portrait) {
    return <img className={styles.avatar} style={box} src={portrait} alt="" loading="lazy" />
  }
  return (
    <span
      aria-hidden="true"
      className={styles.avatar}
      style={{
        ...box,
        color,
        background: `color-mix(in srgb, ${color} 15%, transparent)`,
        border: `1px solid color-mix(in srgb, ${color} 33%, transparent)`,
        fontSize: Math.round(size * 0.42),
      }}
    >
      {initials || name.slice(0, 1).toUpperCase()}
    </span>
  )
}
