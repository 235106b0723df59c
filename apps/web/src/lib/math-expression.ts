/**
 * The value of a sum typed into a number field, or null for anything that is not one.
 *
 *     expression = term { ("+" | "-") term }
 *     term       = factor { ("*" | "/") factor }
 *     factor     = number | "-" factor | "(" expression ")"
 */
export function evaluateMathExpression({ input }: { input: string }): number | null {
  const tokens = input.match(/\d[\d.]*|\S/g) ?? [];
  let next = 0;

  const takeAny = (symbols: string) => {
    const token = tokens[next];
    if (token === undefined || !symbols.includes(token)) return undefined;
    next++;
    return token;
  };

  const expression = (): number => {
    let value = term();
    for (let sign = takeAny('+-'); sign; sign = takeAny('+-')) value += sign === '+' ? term() : -term();
    return value;
  };

  const term = (): number => {
    let value = factor();
    for (let sign = takeAny('*/'); sign; sign = takeAny('*/')) {
      value = sign === '*' ? value * factor() : value / (factor() || Number.NaN);
    }
    return value;
  };

  // Whatever does not fit becomes NaN, which no later step turns back into a number.
  const factor = (): number => {
    if (takeAny('-')) return -factor();
    if (takeAny('(')) {
      const value = expression();
      return takeAny(')') ? value : Number.NaN;
    }
    const token = tokens[next++] ?? '';
    return /^\d/.test(token) ? Number(token) : Number.NaN;
  };

  try {
    const value = expression();
    return next === tokens.length && Number.isFinite(value) ? value : null;
  } catch {
    return null; // thousands of nested brackets exhaust the stack
  }
}
