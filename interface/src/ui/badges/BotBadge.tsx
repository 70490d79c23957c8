import css from './badges.module.css'

/** Stands beside a bot's name. */
export const BotBadge = ({ label }: { label: string }) => <span className={css.bot}>{label}</span>
