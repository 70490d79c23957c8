/** The text with the digits of Arabic and Persian keyboards as 0 to 9. */
export const latinDigits = (text: string) =>
  text.replace(/[٠-٩۰-۹]/g, digit => String(digit.charCodeAt(0) & 15))
