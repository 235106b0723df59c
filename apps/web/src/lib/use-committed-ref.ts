import { useLayoutEffect, useRef } from 'react';

/** A holder of a view's newest value, for callbacks that outlive a render. */
export interface Holder<Value> {
  readonly current: Value;
}

/** Holds the value of the latest shown render, replaced before any later event is handled. */
export function useCommittedRef<Value>(value: Value): Holder<Value> {
  const holder = useRef(value);
  useLayoutEffect(() => {
    holder.current = value;
  });
  return holder;
}
