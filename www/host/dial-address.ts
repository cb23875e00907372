/**
 * The "tel:" address of a number that somebody else has given; none for what is no number. What else such an address
 * could say, as that this client shall dial at once, doesn't pass.
 */
export function dialAddress(number: string): string | undefined {
  const address = /^tel:/i.test(number) ? number : `tel:${number}`;
  const [digits = '', ...parameters] = address.slice('tel:'.length).split(';');
  const isNumber =
    /\d/.test(digits) &&
    /^[\d +*#,().-]+$/.test(digits) &&
    parameters.every((parameter) =>
      /^(?:(?:ext|isub|postd|phone-context)=[\w+.-]+|[\d +*#,().-]*)$/i.test(parameter),
    );
  return isNumber ? address : undefined;
}
